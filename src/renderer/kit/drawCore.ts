/**
 * Draws a whole frame from four numbers and keeps no state between calls, so the gradients are
 * built anew each time. `drawCore` moves the origin to the middle of the canvas; `disc` and `ray`
 * then paint around it, later layers over earlier ones. Lengths are multiplied by `scale` on the
 * way, and `intensity` goes into the opacity of each layer. The context is saved before the origin
 * moves and restored at the end, so the caller finds its transformation and styles as they were.
 */
type Frame = { size: number; scale: number; intensity: number; seconds: number };
type Stop = [at: number, saturation: number, lightness: number, opacity: number];

const { PI, sin, cos } = Math;
const CORE_RADIUS = 40;
const RAY_LENGTH = 80;
const PRIMARY_RAYS = 24;
const SECONDARY_RAYS = 12;
const RINGS = 3;
const PARTICLES = 24;
const SPEED = 4;

/** Paints one moment of the core over a cleared canvas: halo, rays, rings, the core itself, particles and arcs. */
export function drawCore(
  context: CanvasRenderingContext2D,
  { size, scale: c, intensity: n, seconds: t }: Frame,
) {
  // Has to come before `translate`: with the origin in the middle it would clear only the lower
  // right quarter.
  context.clearRect(0, 0, size, size);
  if (n < 0.01) return;
  context.save();
  context.translate(size / 2, size / 2);

  disc(context, 90 * c, [
    [0, 70, 50, n * 0.25],
    [0.3, 60, 40, n * 0.1],
    [0.7, 50, 30, n * 0.03],
    [1, 40, 20, 0],
  ]);

  for (let k = 0; k < PRIMARY_RAYS; k++) {
    // Neighbouring rays are 0.8 radians apart in the wave, which repeats about every 1.6 seconds.
    const wave = 0.4 + 0.6 * sin(SPEED * t + 0.8 * k);
    ray(context, c, {
      angle: (k / PRIMARY_RAYS) * 2 * PI,
      length: RAY_LENGTH * (0.7 + 0.5 * wave),
      width: 2 + 3 * wave,
      opacity: n * (0.25 + 0.45 * wave),
    });
  }
  for (let k = 0; k < SECONDARY_RAYS; k++) {
    // Goes from -0.4 to 1, so these rays are 19.2 to 64 long and 0.4 to 2.5 wide before scaling.
    const wave = 0.3 + 0.7 * sin(SPEED * 1.3 * t + 1.2 * k + 1);
    ray(context, c, {
      angle: (k / SECONDARY_RAYS) * 2 * PI + PI / 48,
      length: RAY_LENGTH * (0.4 + 0.4 * wave),
      width: 1 + 1.5 * wave,
      opacity: n * (0.15 + 0.25 * wave),
    });
  }

  // Rings are born small and fade as they grow.
  for (let k = 0; k < RINGS; k++) {
    // The remainder starts a ring anew every 1.67 seconds, and k / RINGS keeps the three a third
    // of that apart. At t = 1 ring 1 has phase 0.93 and a radius of about 76 before scaling.
    const phase = (0.6 * t + k / RINGS) % 1;
    const opacity = n * (1 - phase) * (0.2 + 0.1 * sin(2 * t + k));
    if (opacity < 0.005) continue;
    context.beginPath();
    context.arc(0, 0, (15 + 65 * phase) * c, 0, 2 * PI);
    context.strokeStyle = blue(70, 65, opacity);
    context.lineWidth = (1.5 + 2 * (1 - phase)) * c;
    context.stroke();
  }

  disc(context, CORE_RADIUS * c * 1.8, [
    [0, 70, 70, n * 0.6],
    [0.4, 65, 55, n * 0.3],
    [1, 60, 40, 0],
  ]);
  disc(context, CORE_RADIUS * c, [
    [0, 85, 65, n * 0.85],
    [0.4, 80, 55, n * 0.6],
    [1, 70, 45, 0],
  ]);
  // Beats between 0.4 and 1 times `n`, about every 2.1 seconds.
  const pulse = n * (0.7 + 0.3 * sin(3 * t));
  disc(context, CORE_RADIUS * c * 0.42, [
    [0, 100, 75, pulse],
    [0.4, 95, 60, pulse * 0.85],
    [1, 85, 50, 0],
  ]);

  for (let k = 0; k < PARTICLES; k++) {
    const angle = t * (0.3 + 0.15 * (k % 4)) + (k * 2 * PI) / PARTICLES;
    const orbit = (12 + 10 * (k % 6)) * c;
    context.beginPath();
    context.arc(orbit * cos(angle), orbit * sin(angle), (0.4 + 0.4 * (k % 3)) * c, 0, 2 * PI);
    context.fillStyle = blue(60, 80, n * (0.2 + 0.3 * sin(3 * t + 0.7 * k)));
    context.fill();
  }

  // Multiplied by the 0.5 in the stroke colour, this gives the arcs an opacity of 0.075 at full
  // intensity. Without the `restore` below, the next frame would be painted this faintly as a
  // whole.
  context.globalAlpha = n * 0.15;
  context.strokeStyle = blue(70, 70, 0.5);
  context.lineWidth = 0.8 * c;
  for (let k = 0; k < 6; k++) {
    const from = (2.3 * k + 0.3 * t) % (2 * PI);
    const to = (2.3 * k + 0.3 * t + 1.2) % (2 * PI);
    const outer = (CORE_RADIUS * 1.5 + 20) * c;
    const inner = (CORE_RADIUS * 1.5 + 15) * c;
    context.beginPath();
    context.moveTo(outer * cos(from), outer * sin(from));
    context.quadraticCurveTo(
      5 * c * cos(from + to),
      5 * c * sin(from + to),
      inner * cos(to),
      inner * sin(to),
    );
    context.stroke();
  }
  context.restore();
}

function ray(
  context: CanvasRenderingContext2D,
  c: number,
  { angle, length, width, opacity }: { angle: number; length: number; width: number; opacity: number },
) {
  // Saves building a gradient for what can hardly be seen: at n = 0.05 a primary ray at its
  // weakest has 0.16 * 0.05 = 0.008 and is left out.
  if (opacity < 0.01 || length < 1) return;
  const tip = length * c;
  context.save();
  // Lets the shape be drawn along the x axis. The angle counts from the unturned axes, so without
  // `save` and `restore` the turns would add up from ray to ray.
  context.rotate(angle);
  context.beginPath();
  context.moveTo(0, -width * 0.5 * c);
  context.quadraticCurveTo(tip * 0.3, -width * 0.15 * c, tip, 0);
  context.quadraticCurveTo(tip * 0.3, width * 0.15 * c, 0, width * 0.5 * c);
  context.closePath();
  context.fillStyle = withStops(context.createLinearGradient(0, 0, tip, 0), [
    [0, 80, 75, opacity],
    [0.15, 75, 60, opacity * 0.7],
    [0.5, 70, 50, opacity * 0.3],
    [1, 65, 40, 0],
  ]);
  context.fill();
  context.beginPath();
  context.moveTo(0, 0);
  context.lineTo(tip * 0.7, 0);
  context.strokeStyle = blue(60, 85, opacity * 0.4);
  context.lineWidth = 0.6 * c;
  context.stroke();
  context.restore();
}

function disc(context: CanvasRenderingContext2D, radius: number, stops: Stop[]) {
  context.beginPath();
  context.arc(0, 0, radius, 0, 2 * PI);
  context.fillStyle = withStops(context.createRadialGradient(0, 0, 0, 0, 0, radius), stops);
  context.fill();
}

function withStops(gradient: CanvasGradient, stops: Stop[]) {
  for (const [at, saturation, lightness, opacity] of stops) {
    gradient.addColorStop(at, blue(saturation, lightness, opacity));
  }
  return gradient;
}

function blue(saturation: number, lightness: number, opacity: number) {
  // The opacity of a particle swings down to -0.1 * n, which becomes fully transparent here.
  return `hsla(240, ${saturation}%, ${lightness}%, ${Math.max(0, opacity)})`;
}
