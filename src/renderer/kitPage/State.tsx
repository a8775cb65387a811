import { type ReactNode, useEffect, useRef } from "react";

type Name = "hover" | "active" | "focus-visible";

let areRulesCopied = false;

/** Shows a control as if the pointer or the focus were on it. */
export function State({ name, children }: { name: Name; children: ReactNode }) {
  const ref = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    copyStateRules();
    const control = ref.current?.querySelector("button, input") ?? null;
    control?.classList.add(...(name === "active" ? ["state-hover", "state-active"] : [`state-${name}`]));
  }, [name]);
  return (
    <span ref={ref} style={{ display: "contents" }}>
      {children}
    </span>
  );
}

/** Repeats every rule for `:hover` and the like for a class that the page can set. */
function copyStateRules() {
  if (areRulesCopied) return;
  areRulesCopied = true;
  for (const sheet of document.styleSheets) {
    const rules = [...sheet.cssRules].filter((rule) => rule instanceof CSSStyleRule);
    for (const rule of rules) {
      const selector = rule.selectorText
        // The parts of a scroll bar have states too, but take no class.
        .replace(/(?<!::[\w-]+):(hover|active|focus-visible)/g, ".state-$1")
        .replace(/:focus(?![-\w])/g, ".state-focus-visible");
      if (selector !== rule.selectorText) {
        // Right behind the original, so that later rules win as they do in the application.
        const at = [...sheet.cssRules].indexOf(rule) + 1;
        sheet.insertRule(`${selector} { ${rule.style.cssText} }`, at);
      }
    }
  }
}
