/*
 * Puts together the profile screen: the header, the sections about the account and the list of
 * groups. `Account` reads the record once for both the card and the account section, and lays
 * saved fields over it. A changed login goes through `ReloginModal`, which gives `Account` a new
 * key and so rebuilds all its sections. Saved fields and new logins alike are reported through
 * `onSaved`.
 */
import { useEffect, useState } from "react";
import type { GroupListEntry } from "../../domain/services/groups/GroupManager.ts";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { GroupsHomeButton } from "../nav/GroupsHomeButton.tsx";
import { ScreenHeader } from "../nav/ScreenHeader.tsx";
import { SectionLinks, type SectionLinksProps } from "../nav/SectionLinks.tsx";
import { ReloginModal } from "../signIn/ReloginModal.tsx";
import { useReportTabTitle } from "../tabs/TabReport.tsx";
import type { AccountFields } from "./AccountForm.tsx";
import { AccountSection } from "./AccountSection.tsx";
import { ApiKeySection } from "./ApiKeySection.tsx";
import { FactsSection } from "./FactsSection.tsx";
import { GroupsSection } from "./GroupsSection.tsx";
import { IdentityCard } from "./IdentityCard.tsx";
import { PasswordSection } from "./PasswordSection.tsx";
import "./ProfileScreen.css";

type Props = SectionLinksProps & {
  /** As the window knows the user; the screen reads the whole record itself. */
  me: unknown;
  groups: GroupListEntry[];
  onBack: () => void;
  backLabel?: string;
  onHome: () => void;
  /** The user's name, e-mail or login has changed. */
  onSaved: () => void;
};

/** The user's own account in the window's group. */
export function ProfileScreen({ groups, onBack, backLabel, onHome, onSaved, me: _, ...sections }: Props) {
  // The group whose login is being changed; null keeps the modal closed.
  const [reloginGroup, setReloginGroup] = useState<GroupListEntry | null>(null);
  // Part of the key of `Account`. If user 7 signs in again as user 7, the id alone would not
  // change, but the key goes from "7 0" to "7 1" and everything is read anew.
  const [reloginCount, setReloginCount] = useState(0);
  const reportTabTitle = useReportTabTitle();
  // The cleanup takes the title back when the screen goes away.
  useEffect(() => {
    reportTabTitle("Мой профиль");
    return () => reportTabTitle(null);
  }, [reportTabTitle]);
  // Undefined when no group is active; the key is then built from that word and is still valid.
  const accountId = groups.find(({ is_active }) => is_active)?.user_id_on_server;

  return (
    <div className="screen">
      <ScreenHeader title="Мой профиль" onBack={onBack} backLabel={backLabel}>
        <SectionLinks {...sections} />
        <GroupsHomeButton onHome={onHome} />
      </ScreenHeader>
      <div className="profile">
        {/* Another login can be another account: what was read or typed for the old one must not stay. */}
        <Account key={`${accountId} ${reloginCount}`} onSaved={onSaved} />
        <GroupsSection groups={groups} onRelogin={setReloginGroup} />
      </div>
      {reloginGroup && (
        <ReloginModal
          group={reloginGroup}
          onDone={() => {
            setReloginGroup(null);
            setReloginCount(reloginCount + 1);
            onSaved();
          }}
          onCancel={() => setReloginGroup(null)}
        />
      )}
    </div>
  );
}

/**
 * Defined outside the component, so `useLiveData` gets the same function on each render.
 */
const readProfile = () => callDomain("profile.get");

function Account({ onSaved }: Pick<Props, "onSaved">) {
  const account = useLiveData(readProfile);
  // What was saved since the record was read. It starts empty again whenever the key changes, so
  // it can't reach another account.
  const [savedFields, setSavedFields] = useState<Partial<AccountFields>>({});
  // Saved fields win: a record with the name "Анна" and a saved name "Мария" shows "Мария",
  // without another read. While there is no record, `user` has no value either, so saved fields
  // alone never pass for a user.
  const user = account.data && { ...account.data, ...savedFields };

  return (
    <>
      <IdentityCard {...account} data={user} />
      <AccountSection
        user={user}
        error={account.error}
        onSaved={(changed) => {
          // Merged with earlier saves, so changing the e-mail after the name keeps both.
          setSavedFields({ ...savedFields, ...changed });
          onSaved();
        }}
      />
      <PasswordSection />
      <ApiKeySection />
      <FactsSection />
    </>
  );
}
