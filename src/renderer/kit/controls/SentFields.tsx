import { type ReactNode, useRef } from "react";
import { useInert } from "../hooks/useInert.ts";

/** The fields of a form, which take nothing while it is sent: what is typed then would not go with it. */
export function SentFields({ busy, children }: { busy: boolean; children: ReactNode }) {
  const ref = useRef<HTMLDivElement>(null);
  useInert(ref, busy);
  return (
    // Without a box of its own: the fields are laid out by whatever stands around them, which can still be scrolled.
    <div ref={ref} style={{ display: "contents" }}>
      {children}
    </div>
  );
}
