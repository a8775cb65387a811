/*
 * Shows the site path built from group, section and id, and copies the full link, not the
 * shortened text on view.
 */
import { SITE_ADDRESS } from "../../domain/utils/settings.ts";
import { buildSiteLink, buildSitePath } from "../lib/sitePath.ts";
import { IconButton } from "./controls/IconButton.tsx";
import { useCopied } from "./hooks/useCopied.ts";
import "./AddressBar.css";

type Props = { group?: string | null; section?: string | null; id?: string | number | null };

/**
 * Worked out once on loading; only the button's title uses it.
 */
const SITE_HOST = new URL(SITE_ADDRESS).host;

/** Where the same thing is found on the site. */
export function AddressBar({ group, section, id }: Props) {
  const { isCopied, copy } = useCopied(1500);
  const path = buildSitePath(group, section, id);
  // Without a path nothing is drawn. The return must stay below useCopied, as hooks have to run on
  // each render.
  if (!path) return null;
  const link = buildSiteLink(path);
  return (
    <span className="address-bar">
      <span className="ellipsis" title={link}>
        {path}
      </span>
      <IconButton
        icon={isCopied ? "check" : "clipboard"}
        size={13}
        label="Скопировать ссылку"
        title={`Скопировать ссылку (${SITE_HOST})`}
        onClick={() => copy(link)}
      />
    </span>
  );
}
