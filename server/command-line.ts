/*
 * Turns the command line into the server's start options and fills in defaults. Any mistake in it
 * ends in an error whose message is the usage text.
 */
import { join } from 'node:path';
import { parseArgs } from 'node:util';

export interface StartOptions {
  /** Null: the usual one, or the next that is free. */
  port: number | null;
  /**
   * The default .data is relative to the directory the server is started from, whereas the default
   * client folder is found relative to this module.
   */
  dataFolder: string;
  clientFolder: string;
  testControls: boolean;
}

const USAGE = `Uso: node dist/server/main.js [opções]
  --port N          porta em localhost (sem ela: 4180 ou a próxima livre)
  --data PASTA      onde o servidor guarda seus dados (sem ela: .data)
  --client PASTA    outra versão construída do aplicativo
  --test-controls   deixa os testes causarem falhas e lerem os dados`;

export function readOptions(args: string[]): StartOptions {
  const values = parseOptions(args);
  const port = values.port === undefined ? null : Number(values.port);
  // Accepts 1 to 65535. Text such as abc becomes NaN and an empty value becomes 0, so both fail
  // here.
  if (port !== null && !(Number.isInteger(port) && port > 0 && port < 65_536)) throw new Error(USAGE);
  return {
    port,
    dataFolder: values.data ?? '.data',
    clientFolder: values.client ?? join(import.meta.dirname, '../client'),
    testControls: values['test-controls'] ?? false,
  };
}

function parseOptions(args: string[]) {
  try {
    // Throws on unknown options, stray arguments and missing values; the catch replaces its
    // message with the usage text.
    return parseArgs({
      args,
      options: {
        port: { type: 'string' },
        data: { type: 'string' },
        client: { type: 'string' },
        'test-controls': { type: 'boolean' },
      },
    }).values;
  } catch {
    throw new Error(USAGE);
  }
}
