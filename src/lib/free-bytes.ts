/**
 * Gives back the memory of bytes that nobody needs any more. Left to itself the browser lets those of hundreds of
 * pictures pile up.
 */
export function freeBytes({ buffer }: Uint8Array<ArrayBuffer>): void {
  // Earlier browsers have no way to.
  buffer.transfer?.(0);
}
