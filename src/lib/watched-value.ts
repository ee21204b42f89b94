/** Lives outside the components that show it: `useSyncExternalStore(value.subscribe, value.read)`. */
export class WatchedValue<Value> {
  private value: Value;
  private readonly listeners = new Set<() => void>();

  constructor(value: Value) {
    this.value = value;
  }

  /**
   * An arrow function in a field keeps `this` when passed on without its object.
   */
  readonly read = (): Value => this.value;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  write(value: Value): void {
    // Set before the listeners run, so that one calling `read` already gets the new value.
    this.value = value;
    for (const listener of this.listeners) listener();
  }
}
