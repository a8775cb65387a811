/** The side of the drawing, its enlargement, and the device pixels to one of the page. */
type Measures = { size: number; scale: number; ratio: number };
/**
 * `at` runs from 0 to 1 along the gradient, and `addColorStop` throws outside that range.
 * Saturation and lightness are percentages.
 */
type Stop = [at: number, saturation: number, lightness: number, opacity: number];

const { PI, sin, cos } = Math;
/**
 * Lengths are in units of the drawing, which `unit` turns into device pixels: at scale 1.5 and
 * ratio 2 this radius takes 120.
 */
const CORE_RADIUS = 40;
const RAY_LENGTH = 80;
const PRIMARY_RAYS = 24;
const SECONDARY_RAYS = 12;
const RINGS = 3;
const PARTICLES = 24;
const ARCS = 6;
const SPEED = 4;

/**
 * Prepares everything about the core that stays the same, and gives the function that paints one moment of it: halo,
 * rays, rings, the core itself, particles and arcs. Light and colour are fixed; only the opacity changes with time.
 */
export function createCore(context: CanvasRenderingContext2D, { size, scale, ratio }: Measures) {
  const unit = ratio * scale;
  const middle = (ratio * size) / 2;

  // A gradient is placed by the transformation in force when it is filled, so one made here around
  // 0, 0 serves every later frame.
  const halo = radialLight(context, 90, [
    [0, 70, 50, 0.25],
    [0.3, 60, 40, 0.1],
    [0.7, 50, 30, 0.03],
    [1, 40, 20, 0],
  ]);
  const glow = radialLight(context, CORE_RADIUS * 1.8, [
    [0, 70, 70, 0.6],
    [0.4, 65, 55, 0.3],
    [1, 60, 40, 0],
  ]);
  const core = radialLight(context, CORE_RADIUS, [
    [0, 85, 65, 0.85],
    [0.4, 80, 55, 0.6],
    [1, 70, 45, 0],
  ]);
  const heat = radialLight(context, CORE_RADIUS * 0.42, [
    [0, 100, 75, 1],
    [0.4, 95, 60, 0.85],
    [1, 85, 50, 0],
  ]);

  // One ray of length and width 1; the transformation makes every other out of it.
  const ray = new Path2D("M0 -.5Q.3 -.15 1 0Q.3 .15 0 .5Z");
  const rayLight = withStops(context.createLinearGradient(0, 0, 1, 0), [
    [0, 80, 75, 1],
    [0.15, 75, 60, 0.7],
    [0.5, 70, 50, 0.3],
    [1, 65, 40, 0],
  ]);

  // Fills a square, not a circle: the last stop of each light has opacity 0 and goes on beyond the
  // radius, so the corners stay clear. A last stop with some opacity would make them visible.
  function paintDisc({ light, radius }: typeof halo, opacity: number) {
    context.globalAlpha = opacity;
    context.fillStyle = light;
    context.fillRect(-radius, -radius, 2 * radius, 2 * radius);
  }

  function paintRay(angle: number, length: number, width: number, opacity: number) {
    if (opacity < 0.01) return;
    const x = unit * cos(angle);
    const y = unit * sin(angle);
    // The first column of the matrix is the ray's direction times its length, the second the
    // perpendicular times its width. It replaces the transformation instead of adding to it, so
    // nothing has to be restored between rays.
    context.setTransform(x * length, y * length, -y * width, x * width, middle, middle);
    context.globalAlpha = opacity;
    context.fillStyle = rayLight;
    context.fill(ray);
    context.globalAlpha = opacity * 0.4;
    context.fillStyle = blue(60, 85);
    // Dividing by `width` undoes the stretching across the ray: the bright line is 0.6 units thick
    // however wide the ray is.
    context.fillRect(0, -0.3 / width, 0.7, 0.6 / width);
  }

  return (intensity: number, t: number) => {
    context.setTransform(unit, 0, 0, unit, middle, middle);
    // Comes before the early return, so that a core that has faded out leaves an empty canvas.
    context.clearRect(-size, -size, 2 * size, 2 * size);
    if (intensity < 0.01) return;

    paintDisc(halo, intensity);

    for (let k = 0; k < PRIMARY_RAYS; k++) {
      // Goes from -0.2 to 1, so these rays are 48 to 96 long and 1.4 to 5 wide. The width must
      // stay above 0, as `paintRay` divides by it.
      const wave = 0.4 + 0.6 * sin(SPEED * t + 0.8 * k);
      const angle = (k / PRIMARY_RAYS) * 2 * PI;
      paintRay(angle, RAY_LENGTH * (0.7 + 0.5 * wave), 2 + 3 * wave, intensity * (0.25 + 0.45 * wave));
    }
    for (let k = 0; k < SECONDARY_RAYS; k++) {
      const wave = 0.3 + 0.7 * sin(SPEED * 1.3 * t + 1.2 * k + 1);
      // The rays are 30 degrees apart, and PI / 48 turns them by 3.75 degrees, so that none lies
      // on a primary ray.
      const angle = (k / SECONDARY_RAYS) * 2 * PI + PI / 48;
      paintRay(angle, RAY_LENGTH * (0.4 + 0.4 * wave), 1 + 1.5 * wave, intensity * (0.15 + 0.25 * wave));
    }
    // The last ray has left its own matrix behind, which would distort all that follows.
    context.setTransform(unit, 0, 0, unit, middle, middle);

    // Rings are born small and fade as they grow.
    context.strokeStyle = blue(70, 65);
    for (let k = 0; k < RINGS; k++) {
      const phase = (0.6 * t + k / RINGS) % 1;
      const opacity = intensity * (1 - phase) * (0.2 + 0.1 * sin(2 * t + k));
      if (opacity < 0.005) continue;
      context.globalAlpha = opacity;
      context.lineWidth = 1.5 + 2 * (1 - phase);
      context.beginPath();
      context.arc(0, 0, 15 + 65 * phase, 0, 2 * PI);
      context.stroke();
    }

    paintDisc(glow, intensity);
    paintDisc(core, intensity);
    paintDisc(heat, intensity * (0.7 + 0.3 * sin(3 * t)));

    context.fillStyle = blue(60, 80);
    for (let k = 0; k < PARTICLES; k++) {
      const angle = t * (0.3 + 0.15 * (k % 4)) + (k * 2 * PI) / PARTICLES;
      const orbit = 12 + 10 * (k % 6);
      // The sum falls to -0.1 at its lowest. The canvas ignores a negative `globalAlpha` and would
      // paint the particle with the opacity of the one before.
      context.globalAlpha = Math.max(0, intensity * (0.2 + 0.3 * sin(3 * t + 0.7 * k)));
      context.beginPath();
      context.arc(orbit * cos(angle), orbit * sin(angle), 0.4 + 0.4 * (k % 3), 0, 2 * PI);
      context.fill();
    }

    context.globalAlpha = intensity * 0.15 * 0.5;
    context.strokeStyle = blue(70, 70);
    context.lineWidth = 0.8;
    for (let k = 0; k < ARCS; k++) {
      const from = (2.3 * k + 0.3 * t) % (2 * PI);
      const to = (2.3 * k + 0.3 * t + 1.2) % (2 * PI);
      const outer = CORE_RADIUS * 1.5 + 20;
      const inner = CORE_RADIUS * 1.5 + 15;
      context.beginPath();
      context.moveTo(outer * cos(from), outer * sin(from));
      context.quadraticCurveTo(5 * cos(from + to), 5 * sin(from + to), inner * cos(to), inner * sin(to));
      context.stroke();
    }
  };
}

function radialLight(context: CanvasRenderingContext2D, radius: number, stops: Stop[]) {
  return { radius, light: withStops(context.createRadialGradient(0, 0, 0, 0, 0, radius), stops) };
}

function withStops(gradient: CanvasGradient, stops: Stop[]) {
  for (const [at, saturation, lightness, opacity] of stops) {
    gradient.addColorStop(at, blue(saturation, lightness, opacity));
  }
  return gradient;
}

function blue(saturation: number, lightness: number, opacity = 1) {
  return `hsla(240, ${saturation}%, ${lightness}%, ${opacity})`;
}
