const SIDE = 40;
const TEXT_SIZES = [19, 16, 13];

/** The count as a picture for the taskbar; null when there is none or it cannot be drawn. */
export function makeBadgeOverlay(count: number) {
  const canvas = document.createElement("canvas");
  const context = canvas.getContext("2d");
  if (count <= 0 || !context) return null;
  canvas.width = canvas.height = SIDE;

  context.fillStyle = "#DC2626";
  context.beginPath();
  context.arc(20, 20, 15, 0, 2 * Math.PI);
  context.fill();

  const text = count > 99 ? "99+" : String(count);
  context.fillStyle = "#fff";
  context.font = `bold ${TEXT_SIZES[text.length - 1]}px system-ui, sans-serif`;
  context.textAlign = "center";
  context.textBaseline = "middle";
  context.fillText(text, 20, 21);
  return canvas.toDataURL("image/png");
}
