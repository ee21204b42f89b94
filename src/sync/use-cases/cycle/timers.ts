/** Starts a timer and gives the function that stops it. Tests put their own in its place and move time by hand. */
export type StartTimer = (delayMs: number, action: () => void) => () => void;

export const startTimer: StartTimer = (delayMs, action) => {
  const timer = setTimeout(action, delayMs);
  return () => clearTimeout(timer);
};
