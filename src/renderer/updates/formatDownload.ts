const MIB = 1024 * 1024;

/** 250 МБ; empty below half a megabyte, and when nobody knows. */
export function formatDownloadSize(bytes: number | null | undefined) {
  const size = Math.round((bytes ?? 0) / MIB);
  return size > 0 ? `${size} МБ` : "";
}

/** 2,5 МБ/с; from ten megabytes on without the decimal. */
export function formatTransferSpeed(bytesPerSecond: number) {
  if (!Number.isFinite(bytesPerSecond) || bytesPerSecond <= 0) return "";
  const speed = bytesPerSecond / MIB;
  const text = speed < 10 ? (Math.round(speed * 10) / 10).toFixed(1).replace(".", ",") : Math.round(speed);
  return `${text} МБ/с`;
}

/** 0:59, then 1:01:05 from an hour on. */
export function formatElapsed(ms: number) {
  const total = Math.max(0, Math.floor(ms / 1000)) || 0;
  const two = (part: number) => String(part).padStart(2, "0");
  const [hours, minutes, seconds] = [Math.floor(total / 3600), Math.floor(total / 60) % 60, total % 60];
  return hours > 0 ? `${hours}:${two(minutes)}:${two(seconds)}` : `${minutes}:${two(seconds)}`;
}
