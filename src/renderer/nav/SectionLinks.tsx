/*
 * Turns one table of four sections into ghost buttons, each with its own callback for this tab.
 * When `openViewTab` is given, `attach` also gets a function that passes the entry's `name` as the
 * view to open.
 */
import { Button } from "../kit/controls/Button.tsx";
import { useOpenInNewTab } from "../kit/useOpenInNewTab.tsx";
import type { OpenViewTab } from "./OpenViewTab.ts";

export type SectionLinksProps = {
  onOpenDocuments: () => void;
  onOpenConferences: () => void;
  onOpenTags: () => void;
  onOpenArticles: () => void;
  /**
   * Without it `attach` gets undefined as its second argument, and the buttons carry only their
   * plain callbacks.
   */
  openViewTab?: OpenViewTab;
};

/** The ways to the sections, each in this tab or in a new one in the background. */
export function SectionLinks(props: SectionLinksProps) {
  const { openViewTab } = props;
  const { attach, menuNode } = useOpenInNewTab();
  // `name` serves both as the React key and as the view's name, so it has to be unique in this
  // list.
  const sections = [
    { name: "documents", label: "Документы", icon: "fileText", onOpen: props.onOpenDocuments },
    { name: "conferences", label: "Видеоконференции", icon: "video", onOpen: props.onOpenConferences },
    { name: "tags", label: "Теги", icon: "tag", onOpen: props.onOpenTags },
    { name: "articles", label: "Статьи", icon: "bookOpen", onOpen: props.onOpenArticles },
  ] as const;

  return (
    <nav className="section-links" aria-label="Разделы">
      {sections.map(({ name, label, icon, onOpen }) => (
        <Button
          key={name}
          tone="ghost"
          icon={icon}
          title={label}
          {...attach(onOpen, openViewTab && ((options) => openViewTab({ name }, options)))}
        >
          {label}
        </Button>
      ))}
      {menuNode}
    </nav>
  );
}
