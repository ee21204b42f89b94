/** Whoever would close at "back"; the last one does. */
const listeners: { readonly goBack: () => void }[] = [];
/** One for all: of several that began without a touch between them, the browser closes more than one at once. */
let watcher: CloseWatcher | undefined;

/**
 * Calls back when somebody presses "back" on an Android phone or tablet, which otherwise leaves the module, or the
 * application; gives the end of the subscription. Of several, the one that began last hears it. Browsers without
 * close watchers go back as ever.
 */
export function onBackButton(goBack: () => void): () => void {
  // Where there is a mouse, Escape asks for the same: it must not leave a record.
  if (!('CloseWatcher' in globalThis) || !matchMedia('(pointer: coarse)').matches) return () => {};
  const listener = { goBack };
  listeners.push(listener);
  watcher ??= watch();
  return () => {
    listeners.splice(listeners.indexOf(listener), 1);
    if (listeners.length > 0) return;
    watcher?.destroy();
    watcher = undefined;
  };
}

function watch(): CloseWatcher {
  const created = new CloseWatcher();
  created.onclose = () => {
    // It hears one press only. Whoever listens may stay open, to ask whether what was typed is to be lost.
    watcher = watch();
    listeners.at(-1)?.goBack();
  };
  return created;
}
