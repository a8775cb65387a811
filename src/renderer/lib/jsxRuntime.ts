import { createElement as createReactElement, type ElementType, type Key, type ReactNode } from "react";
import * as react from "react/jsx-runtime";
import { withoutMarksAndGaps } from "../../domain/utils/withoutMarksAndGaps.ts";

export type { JSX } from "react";
export { Fragment } from "react/jsx-runtime";

type Props = { children?: unknown; title?: unknown; "aria-label"?: unknown };

/**
 * The compiler calls this for every element that a screen draws, so no screen has to think of what the names that it shows
 * can hide. What stands in a field is its `value`, and goes back to the server as it came.
 */
export function jsx(type: ElementType, props: Props, key?: Key) {
  return react.jsx(type, readable(type, props), key);
}

/** For children that stand side by side in the source, and need no keys. */
export function jsxs(type: ElementType, props: Props, key?: Key) {
  return react.jsxs(type, readable(type, props), key);
}

/** What the server for developers calls instead of both. */
export function jsxDEV(type: ElementType, props: Props, key: Key | undefined, isStatic: boolean) {
  return (isStatic ? jsxs : jsx)(type, props, key);
}

/** What the compiler calls for a `key` that follows spread properties, as in `<Row {...row} key={row.id} />`. */
export function createElement(type: ElementType, props: Props & { key: Key }, ...children: unknown[]) {
  return createReactElement(type, readable(type, props), ...(clean(children) as ReactNode[]));
}

/** Changes the properties themselves, which the compiler makes anew for each call. */
function readable(type: ElementType, props: Props) {
  if (props.children) props.children = clean(props.children);
  // A component may save its title; in the end it gives an element what is to be seen.
  if (typeof type !== "string") return props;
  if (props.title) props.title = clean(props.title);
  if (props["aria-label"]) props["aria-label"] = clean(props["aria-label"]);
  return props;
}

function clean(value: unknown): unknown {
  if (typeof value === "string") return withoutMarksAndGaps(value);
  return Array.isArray(value) ? value.map(clean) : value;
}
