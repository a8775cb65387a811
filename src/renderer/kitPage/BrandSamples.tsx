/*
 * Draws two samples for the kit page: the brand mark in several widths beside the canvas and the
 * orb, and the whole set of icons.
 */
import { BrandEye } from "../kit/BrandEye.tsx";
import { CoreCanvas } from "../kit/CoreCanvas.tsx";
import { CoreOrb } from "../kit/CoreOrb.tsx";
import { Icon, type IconName } from "../kit/Icon.tsx";
import { ICON_PATHS } from "../kit/iconPaths.ts";
import { Sample } from "./Sample.tsx";

export function Brand() {
  return (
    <Sample title="Знак">
      <div className="kit-row">
        {[13, 17, 22, 30, 46, 96].map((width) => (
          <BrandEye key={width} width={width} className="kit-brand" />
        ))}
        <span className="lockup">Korvan</span>
        <CoreCanvas size={190} scale={0.8} intensity={0.95} style={{ width: 130, height: 130 }} />
        <CoreOrb size={130} />
      </div>
    </Sample>
  );
}

/**
 * The names come from the keys of `ICON_PATHS`, so an added icon appears here by itself.
 * `Object.keys` gives plain strings, hence the cast.
 */
export function Icons() {
  return (
    <Sample title="Значки">
      <div className="kit-icons">
        {(Object.keys(ICON_PATHS) as IconName[]).map((name) => (
          <span key={name} className="note">
            <Icon name={name} size={22} />
            {name}
          </span>
        ))}
      </div>
    </Sample>
  );
}
