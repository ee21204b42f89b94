/**
 * Writes console lines with a time, a mark for the level and a context object. Loggers hold only
 * the context they were created with, and each of their methods ends in the same writing function.
 */
type LogLevel = 'debug' | 'info' | 'warn' | 'error';
export type LogContext = Readonly<Record<string, unknown>>;

export interface ModuleLogger {
  debug(message: string, context?: LogContext): void;
  info(message: string, context?: LogContext): void;
  warn(message: string, context?: LogContext): void;
  error(message: string, context?: LogContext): void;
}

const MARKS: Record<LogLevel, string> = { debug: '', info: '', warn: '⚠ ', error: '✕ ' };

export function writeLogLine(level: LogLevel, message: string, context: LogContext = {}): void {
  // Where `import.meta` has no `env`, debug lines are dropped too.
  if (level === 'debug' && !import.meta.env?.DEV) return;
  // UTC, not local time: "T14:05:09.123Z" gives 14:05:09.
  const timeOfDay = new Date().toISOString().slice(11, 19);
  console[level](`[OST ${timeOfDay}]`, `${MARKS[level]}${message}`, context);
}

function createLogger(moduleContext: LogContext): ModuleLogger {
  // The call's context is spread last, so its keys win over the module's.
  const writerOf = (level: LogLevel) => (message: string, context?: LogContext) =>
    writeLogLine(level, message, { ...moduleContext, ...context });
  return {
    debug: writerOf('debug'),
    info: writerOf('info'),
    warn: writerOf('warn'),
    error: writerOf('error'),
  };
}

export const logger = {
  ...createLogger({}),
  module: (name: string): ModuleLogger => createLogger({ module: name }),
};
