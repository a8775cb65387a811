/*
 * Picks the screen for the view of one tab and wires its callbacks to the navigation of the
 * window. What all tabs share arrives in the context, what is their own in the tab record. A
 * screen calls a callback, navigation changes the tabs in the store, and the new record comes back
 * here as a prop. Most wiring is built once as shared sets of openers, which single screens then
 * override, so the order of the props matters.
 */
import { memo, useEffect } from "react";
import type { ViewName } from "../../domain/utils/tabView.ts";
import { ArticlesScreen } from "../articles/ArticlesScreen.tsx";
import { DialogsScreen } from "../chat/DialogsScreen.tsx";
import { ConferencesScreen } from "../conferences/ConferencesScreen.tsx";
import { ConferenceTab } from "../conferences/ConferenceTab.tsx";
import { DocumentDetailScreen } from "../document/DocumentDetailScreen.tsx";
import { DocumentsScreen } from "../documents/DocumentsScreen.tsx";
import { MyDocumentsScreen } from "../documents/MyDocumentsScreen.tsx";
import { FeedScreen } from "../feed/FeedScreen.tsx";
import { HubScreen } from "../hub/HubScreen.tsx";
import { ProfileScreen } from "../profile/ProfileScreen.tsx";
import { viewLabel } from "../tabs/labels.ts";
import type { TabRecord } from "../tabs/model.ts";
import { TagsScreen } from "../tags/TagsScreen.tsx";
import { UsersScreen } from "../users/UsersScreen.tsx";
import type { Navigation } from "./createNavigation.ts";
import type { Appearance } from "./useAppearance.ts";
import type { Group, User } from "./workspace.ts";

/** What the screens get besides their tab. One object for all, made anew only when something in it changes. */
export type ScreenContext = Appearance & {
  navigation: Navigation;
  groups: Group[];
  /**
   * The entry of the group, where activeGroup is only its name. Null has to be expected in both.
   */
  group: Group | null;
  activeGroup: string | null;
  user: User | null;
  banner: string | null;
  unreadNotifications: number;
  onRefresh: () => void;
  /**
   * Undefined in a window pinned to a group, which has no way to switch.
   */
  onSwitch: (() => void) | undefined;
  onProfileSaved: () => void;
  onOpenGraphInfo: () => void;
  onOpenGraphSearch: () => void;
  onOpenNotifications: () => void;
};

/** Draws the screen of a tab's view. Screens never change the tabs themselves; they get the ways to do it. */
export const ViewRouter = memo(({ tab, context }: { tab: TabRecord; context: ScreenContext }) => {
  // memo compares both props by identity. A new tab record redraws that tab alone, while a new
  // context redraws the screens of all tabs, those in the background too.
  const { navigation, groups, group, activeGroup, user } = context;
  const { navigate, navigateOnce, openViewTab, home, back } = navigation;
  const { theme, textSize, onSetTheme, onSetTextSize } = context;
  const { view } = tab;

  // Only undefined means no prefill; an empty text still counts as one and is dropped like any
  // other.
  const hasPrefill = view.prefillQuery !== undefined || view.prefillDraft !== undefined;
  // React runs the effects of children before those of their parent, so the screen has already
  // mounted with the prefill and run its own effects when it is dropped here.
  useEffect(() => {
    // The screen has read it. Left in the view, it would be written or sent again after a reload of the tab.
    if (hasPrefill) navigation.dropPrefill(tab.id);
  }, [hasPrefill, navigation, tab.id]);

  // The second argument names the view the user leaves. From a feed tab the opener of tags calls
  // navigate({ name: "tags" }, "feed").
  const sectionOpener = (section: ViewName) => () => navigate({ name: section }, view.name);
  const sectionOpeners = {
    onOpenDocuments: sectionOpener("documents"),
    onOpenArticles: sectionOpener("articles"),
    onOpenTags: sectionOpener("tags"),
    onOpenConferences: sectionOpener("conferences"),
  };
  // Spread first in the screens below, so that a prop written after it wins. Moving the spread to
  // the end would undo those overrides.
  const common = {
    activeGroup,
    openViewTab,
    onBack: back,
    onHome: home,
    onOpenChat: navigation.openDialogs,
    onOpenDocuments: sectionOpeners.onOpenDocuments,
  };
  const onOpenDocument = (documentId: number | string) => navigateOnce({ name: "document", documentId });

  switch (view.name) {
    // The router sets no key by dialog, so another dialogId alone does not make a new screen. The
    // screen reports the dialog it shows through onShown, with the tab it belongs to, and both
    // ways out lead home.
    case "dialogs":
      return (
        <DialogsScreen
          {...sectionOpeners}
          {...{ group, openViewTab, theme, onSetTheme, textSize, onSetTextSize }}
          onBack={home}
          onHome={home}
          initialDialogId={view.dialogId}
          onShown={(dialogId) => navigation.keepDialog(tab.id, dialogId)}
          initialPrefillQuery={view.prefillQuery}
          initialPrefillDraft={view.prefillDraft}
          onOpenDocumentRef={navigation.openDocumentRef}
          onOpenGraphSearch={context.onOpenGraphSearch}
        />
      );
    case "tags":
      return <TagsScreen {...common} />;
    case "mydocuments":
      return <MyDocumentsScreen {...common} onOpenDocument={onOpenDocument} />;
    // The tag is given as an initial value, so the key has to change with it: going from tag 1 to
    // no tag mounts the screen again.
    case "documents":
      return (
        <DocumentsScreen
          key={view.tagId}
          {...common}
          onOpenDocument={onOpenDocument}
          initialTagId={view.tagId}
          initialTagName={view.tagName}
        />
      );
    // Each document gets a fresh screen through the key. Here onBack and onOpenDocuments replace
    // the shared ones, and both lead to the list of documents.
    case "document":
      return (
        <DocumentDetailScreen
          key={view.documentId}
          {...common}
          documentId={view.documentId}
          autoExpandText={view.expandText === true}
          onBack={() => navigate({ name: "documents" })}
          onOpenDocuments={() => navigate({ name: "documents" })}
          onOpenTagDocuments={navigation.openTagDocuments}
          onOpenDialogRef={navigation.openDialogRef}
          onOpenConferenceRef={navigation.openConferenceRef}
          onAskDocNewDialog={navigation.askAboutDocument}
        />
      );
    // onOpenDocuments is in both spreads and is the same function, so their order does not matter
    // here.
    case "feed":
      return (
        <FeedScreen
          {...common}
          {...sectionOpeners}
          group={group}
          onOpenDocumentRef={navigation.openDocumentRef}
        />
      );
    case "articles":
      return <ArticlesScreen {...common} />;
    case "conferences":
      return (
        <ConferencesScreen
          {...common}
          onOpenConference={(conferenceId) => navigate({ name: "conference", conferenceId })}
        />
      );
    // The way back is the list of conferences. The documents opener names "conferences" as the
    // place left, where the shared one would have said "conference".
    case "conference":
      return (
        <ConferenceTab
          key={view.conferenceId}
          {...common}
          conferenceId={view.conferenceId}
          onBack={() => navigate({ name: "conferences" })}
          onOpenDocuments={() => navigate({ name: "documents" }, "conferences")}
          onOpenDocumentRef={navigation.openDocumentRef}
        />
      );
    case "users":
      return (
        <UsersScreen me={user} {...sectionOpeners} openViewTab={openViewTab} onBack={home} onHome={home} />
      );
    // The back button is named after the section the tab was opened from. For "hub", or when
    // viewLabel gives nothing, it says "Группы".
    case "profile":
      return (
        <ProfileScreen
          me={user}
          groups={groups}
          {...sectionOpeners}
          openViewTab={openViewTab}
          onBack={back}
          backLabel={(tab.sectionFrom !== "hub" && viewLabel(tab.sectionFrom)) || "Группы"}
          onHome={home}
          onSaved={context.onProfileSaved}
        />
      );
    // Takes the hub and also any view name that has no case above.
    default:
      return (
        <HubScreen
          {...{ groups, user, openViewTab, theme, onSetTheme, textSize, onSetTextSize }}
          {...hubOpeners(navigation)}
          active={activeGroup}
          banner={context.banner}
          unreadNotifications={context.unreadNotifications}
          onRefresh={context.onRefresh}
          onSwitch={context.onSwitch}
          onOpenGraphInfo={context.onOpenGraphInfo}
          onOpenNotifications={context.onOpenNotifications}
        />
      );
  }
});

/**
 * From the hub a section is opened with openViewTab and not with navigate. The "hub" noted as its
 * origin is what the profile case reads for the label of its back button.
 */
function hubOpeners({ openViewTab }: Navigation) {
  const opener = (name: ViewName) => () => openViewTab({ name }, { sectionFrom: "hub" });
  return {
    onOpenChat: opener("dialogs"),
    onOpenUsers: opener("users"),
    onOpenProfile: opener("profile"),
    onOpenFeed: opener("feed"),
    onOpenDocuments: opener("documents"),
    onOpenArticles: opener("articles"),
    onOpenTags: opener("tags"),
    onOpenConferences: opener("conferences"),
    onOpenMyDocuments: opener("mydocuments"),
  };
}
