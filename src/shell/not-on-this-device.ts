/** For parts that are fetched when they are first used, before the background worker has kept them. */
export const NOT_ON_THIS_DEVICE = 'Esta parte do sistema não está neste aparelho. Verifique a conexão.';
