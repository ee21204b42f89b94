/** By which the windows of one device hear of each other's writes. */
export interface WindowChannel {
  onmessage: ((message: { data: unknown }) => void) | null;
  postMessage(data: unknown): void;
}

export function connectWindows(): new () => WindowChannel {
  const channels: WindowChannel[] = [];
  return class implements WindowChannel {
    onmessage: WindowChannel['onmessage'] = null;

    constructor() {
      channels.push(this);
    }

    postMessage(data: unknown): void {
      for (const other of channels) if (other !== this) other.onmessage?.({ data });
    }
  };
}
