/** Every channel between the pages and the main process. */
export const CHANNELS = {
  domainCall: "domain:call",
  pickFiles: "dialog:open-files",
  setAppBadge: "app:set-badge",
  copyToClipboard: "app:copy-to-clipboard",

  popOutTab: "tabs:pop-out",
  popOutTabAt: "tabs:pop-out-at",
  livePopouts: "tabs:live-popouts",
  focusWindow: "tabs:focus-window",
  findOpenEntity: "tabs:find-open-entity",
  setWindowGroup: "window:set-group",
  reportActiveGroup: "window:report-active-group",
  reportTabsState: "tabs:report-state",
  reportOpenEntity: "window:report-open-entity",

  openConferenceRoom: "conf-room:open",
  focusConferenceRoom: "conf-room:focus",
  closeConferenceRooms: "conf-room:close-for",

  deepLink: "deep-link",
  chatEvent: "chat:event",
  voiceEvent: "voice:event",
  pushEvent: "push:event",
  updateEvent: "update:event",
  tabsReturn: "tabs:return",
  tabsAdopt: "tabs:adopt",
  openConferenceLink: "open-conference-link",
  conferenceRoomClosed: "conf-room:closed",
} as const;
