const LOOK_MS = 5000;
const SLEEP_MS = 30_000;

/** Calls back after each sleep of the computer: then the clock has gone on, and the timers have not. */
export function watchSleep(onWake: () => void) {
  let lookedAt = Date.now();
  setInterval(() => {
    const now = Date.now();
    const hasSlept = now - lookedAt > SLEEP_MS;
    lookedAt = now;
    if (hasSlept) onWake();
  }, LOOK_MS);
}
