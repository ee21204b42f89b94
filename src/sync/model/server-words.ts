const NO_WORDS = 'O servidor não respondeu. Tente de novo em alguns minutos.';

/**
 * What a person reads of a failed request. Results and logs also name its status and path: "HTTP 400 em /auth/users:
 * Já existe usuário com este login."
 */
export function keepServerWords(message: string): string {
  return message
    .replace(/HTTP \d+ em \S+: /, '')
    .replace(/(HTTP \d+ em \S+|Timeout ao acessar \S+|Resposta inválida de \S+: esperado JSON\.)$/, NO_WORDS);
}
