/** Listeners by event name; called in the order in which they were added. */
export class Events<Map> {
  readonly #listeners: { [Name in keyof Map]?: ((event: Map[Name]) => void)[] } = {};

  on<Name extends keyof Map>(name: Name, listener: (event: Map[Name]) => void) {
    this.#listeners[name] = [...(this.#listeners[name] ?? []), listener];
    return () => {
      this.#listeners[name] = this.#listeners[name]?.filter((other) => other !== listener);
    };
  }

  /** One listener's failure neither reaches the sender nor keeps the event from the next listener. */
  emit<Name extends keyof Map>(name: Name, event: Map[Name]) {
    for (const listener of this.#listeners[name] ?? []) {
      try {
        listener(event);
      } catch (error) {
        console.error(`[desktop] listener of "${String(name)}" failed:`, error);
      }
    }
  }

  /** Whether no listener objected. All of them are asked, also after an objection. */
  permits<Name extends keyof Map>(name: Name, makeEvent: (prevent: () => void) => Map[Name]) {
    let isPermitted = true;
    this.emit(
      name,
      makeEvent(() => {
        isPermitted = false;
      }),
    );
    return isPermitted;
  }
}
