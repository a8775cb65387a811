import { createRoot } from "react-dom/client";
import { installCopyBridge } from "./lib/copyBridge.ts";
import { installWholeTextTips } from "./lib/installWholeTextTips.ts";
import { keepDoubleClicks } from "./lib/keepDoubleClicks.ts";
import { keepHeldEnter } from "./lib/keepHeldEnter.ts";
import { keepUndoSteps } from "./lib/keepUndoSteps.ts";
import { AppRoot } from "./root/AppRoot.tsx";
import "./styles/fonts.css";
import "./styles/tokens.css";
import "./styles/base.css";

installCopyBridge(window.desktop.copyToSystemClipboard);
installWholeTextTips();
keepDoubleClicks();
keepHeldEnter();
keepUndoSteps();

const container = document.getElementById("root");
// No strict mode: it mounts everything twice, and some screens act on the server when they open.
if (container) createRoot(container).render(<AppRoot />);
