import type { ReactNode } from "react";
import { Icon } from "../Icon.tsx";
import "./Notice.css";

/** What went wrong, beside the control that asked for it; read aloud at once. */
export function ErrorLine({ children }: { children: ReactNode }) {
  return (
    <p className="error-line" role="alert">
      <Icon name="info" size={14} />
      <span>{children}</span>
    </p>
  );
}
