/** A plain request: no device headers, no time limit of its own. */
export function httpFetch(url: string, options?: RequestInit): Promise<Response> {
  return fetch(url, options);
}
