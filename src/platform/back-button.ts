/**
 * Calls back when somebody presses "back" on an Android phone, which otherwise leaves the module, or the application;
 * gives the end of the subscription. Of several, the one that began last hears it. Browsers without close watchers
 * go back as ever.
 */
export function onBackButton(goBack: () => void): () => void {
  if (!('CloseWatcher' in globalThis)) return () => {};
  let watcher = watch();

  function watch(): CloseWatcher {
    const created = new CloseWatcher();
    created.oncancel = (event) => {
      if (!event.cancelable) return;
      // Whoever listens may stay open, to ask whether what was typed is to be lost.
      event.preventDefault();
      goBack();
    };
    created.onclose = () => {
      watcher = watch();
      goBack();
    };
    return created;
  }

  return () => watcher.destroy();
}
