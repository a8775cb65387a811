/**
 * Whether others may have changed since what was read then. It goes by the date, as a computer that sleeps stops all other
 * clocks; a time that lies far ahead comes from one that was set back.
 */
export const isMinuteOld = (readAt = 0) => Math.abs(Date.now() - readAt) > 60_000;
