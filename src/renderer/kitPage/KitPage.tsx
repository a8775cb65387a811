/*
 * Assembles the sample cards into one page and lets the viewer switch theme and text size. Both
 * choices live in KitPage state and are written to the root element as data attributes, so styles
 * anywhere in the document can depend on them.
 */
import { useLayoutEffect, useState } from "react";
import { BrandEye } from "../kit/BrandEye.tsx";
import { Chip } from "../kit/controls/Chip.tsx";
import { Brand, Icons } from "./BrandSamples.tsx";
import { SettingsSections, Words } from "./ContentSamples.tsx";
import { Buttons, Choices, Fields } from "./ControlSamples.tsx";
import { Dialogs } from "./DialogSamples.tsx";
import { Forms } from "./FormSamples.tsx";
import { LoadStates, LongList, SectionedList } from "./ListSamples.tsx";
import { Composers, Pages, Sheets } from "./PageSamples.tsx";
import { TabBarSample } from "./TabBarSample.tsx";
import { Work } from "./WorkSamples.tsx";
import "./KitPage.css";

const THEMES = ["light", "dark"] as const;
const TEXT_SIZES = ["sm", "md", "lg"] as const;

/** Every control of the application in every state. The address chooses theme and size: `/kit.html?theme=dark&size=md`. */
export function KitPage() {
  // Parsed on each render, but useState takes the values just once, on mount. The chips change
  // state and leave the address alone. An unknown value, say theme=blue, is still passed on to the
  // root element, and no theme chip is then selected.
  const address = new URLSearchParams(location.search);
  const [theme, setTheme] = useState(address.get("theme") ?? "light");
  const [size, setSize] = useState(address.get("size") ?? "lg");
  // A layout effect runs before the browser paints, so the first frame already carries the chosen
  // theme and size. In the markup the second property appears as data-text-size.
  useLayoutEffect(() => {
    document.documentElement.dataset.theme = theme;
    document.documentElement.dataset.textSize = size;
  }, [theme, size]);

  return (
    <div className="kit-page">
      <TabBarSample />
      <main className="kit-sheet">
        <header className="kit-head">
          <BrandEye width={30} />
          <h1>Набор элементов</h1>
          {THEMES.map((name) => (
            <Chip key={name} selected={name === theme} onClick={() => setTheme(name)}>
              {name}
            </Chip>
          ))}
          {TEXT_SIZES.map((name) => (
            <Chip key={name} selected={name === size} onClick={() => setSize(name)}>
              {name}
            </Chip>
          ))}
        </header>
        <Buttons />
        <Fields />
        <Choices />
        <Forms />
        <Words />
        <Work />
        <LongList />
        <SectionedList />
        <LoadStates />
        <SettingsSections />
        <Pages />
        <Sheets />
        <Composers />
        <Dialogs />
        <Brand />
        <Icons />
      </main>
    </div>
  );
}
