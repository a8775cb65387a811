import { createRoot } from "react-dom/client";
import { installFakeDesktop } from "../../../testing/fakeDesktop.ts";
import { installWholeTextTips } from "../lib/installWholeTextTips.ts";
import { keepDoubleClicks } from "../lib/keepDoubleClicks.ts";
import { keepUndoSteps } from "../lib/keepUndoSteps.ts";
import "../styles/fonts.css";
import "../styles/tokens.css";
import "../styles/base.css";

installWholeTextTips();
keepDoubleClicks();
keepUndoSteps();
// A test brings its own.
if (!("desktop" in window))
  installFakeDesktop({ listGroups: { data: [] }, "voice.ttsSpeak": { data: { reqId: 1 } } });
// The kit takes the bridge when it is loaded, so it may come only now.
const { KitPage } = await import("./KitPage.tsx");

const container = document.getElementById("root");
if (container) createRoot(container).render(<KitPage />);
