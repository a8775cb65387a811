/*
 * Looks up an icon's paths by name and hands them to `HubIcon` with the other props.
 */
import { HubIcon } from "./HubIcon.tsx";
import { ICON_PATHS } from "./iconPaths.ts";

export type IconName = keyof typeof ICON_PATHS;

type Props = { name: IconName; size?: number; filled?: boolean; className?: string };

export function Icon({ name, ...look }: Props) {
  const paths: string | string[] | undefined = ICON_PATHS[name];
  // Without paths nothing is drawn.
  return paths && <HubIcon d={paths} {...look} />;
}
