/** 2,5 с or 1 мин 5 с; "—" where nobody has measured it. */
export function formatStepDuration(seconds: unknown) {
  if (typeof seconds !== "number" || !(seconds >= 0)) return "—";
  if (seconds < 60) return `${String(Math.round(seconds * 10) / 10).replace(".", ",")} с`;
  const whole = Math.round(seconds);
  return `${Math.floor(whole / 60)} мин ${whole % 60} с`;
}
