export type Store<State> = ReturnType<typeof createStore<State>>;

/** State outside the components: what ends late finds it as it is then, not as it was at the start. */
export function createStore<State>(initial: State) {
  let state = initial;
  const subscribers = new Set<() => void>();
  return {
    get: () => state,
    change(update: (old: State) => State) {
      const next = update(state);
      if (next === state) return;
      state = next;
      for (const notify of [...subscribers]) notify();
    },
    subscribe(notify: () => void) {
      subscribers.add(notify);
      return () => {
        subscribers.delete(notify);
      };
    },
  };
}
