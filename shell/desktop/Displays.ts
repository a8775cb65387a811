import type { Bounds, Display } from "./DesktopShell.ts";
import type { DevToolsSession } from "./DevToolsPipe.ts";

/** So much of a window's upper edge lets the user take hold of it. */
const GRIP = { width: 100, height: 30 };

/** The displays of this computer, as the newest window has found them. */
export class Displays {
  #displays: Display[] = [];

  primary(): Display {
    return this.#displays[0] ?? { workArea: { x: 0, y: 0, width: 0, height: 0 }, scaleFactor: 1 };
  }

  /** Only pages can tell. Where they cannot, nothing changes. */
  async read(session: DevToolsSession) {
    const answer = await session.call("Emulation.getScreenInfos").catch(() => null);
    if (!answer) return;
    this.#displays = answer.screenInfos
      .toSorted((one, other) => Number(other.isPrimary) - Number(one.isPrimary))
      .map(({ availLeft: x, availTop: y, availWidth: width, availHeight: height, devicePixelRatio }) => ({
        workArea: { x, y, width, height },
        scaleFactor: devicePixelRatio,
      }));
  }

  /** Whether a window of that size can be seen as a whole. */
  haveRoomFor({ width, height }: Pick<Bounds, "width" | "height">) {
    const isWithin = ({ workArea }: Display) => width <= workArea.width && height <= workArea.height;
    return this.#displays.length === 0 || this.#displays.some(isWithin);
  }

  /** A window that the user could not reach, since its display has gone, comes to the middle of the primary one. */
  bringBack(place: Bounds): Bounds {
    const isReachable = this.#displays.some(
      ({ workArea: { x, y, width, height } }) =>
        Math.min(x + width, place.x + place.width) - Math.max(x, place.x) >= GRIP.width &&
        place.y + GRIP.height > y &&
        place.y < y + height,
    );
    if (isReachable || this.#displays.length === 0) return place;
    const { x, y, width, height } = this.primary().workArea;
    return {
      ...place,
      x: Math.round(x + Math.max(0, width - place.width) / 2),
      y: Math.round(y + Math.max(0, height - place.height) / 2),
    };
  }
}
