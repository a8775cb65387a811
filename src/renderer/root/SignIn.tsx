import { Button } from "../kit/controls/Button.tsx";
import { Notice } from "../kit/controls/Notice.tsx";
import { LoginScreen } from "../signIn/LoginScreen.tsx";
import type { Session } from "./createSession.ts";
import type { Workspace } from "./workspace.ts";
import "./SignIn.css";

type Props = { session: Session; workspace: Workspace };

/** The way to a first group, or to another one that a link names. */
export function SignIn({ session, workspace: { groups, banner, connectLink } }: Props) {
  const hasGroups = groups !== null && groups.length > 0;
  return (
    <div className="sign-in-frame">
      {/* Only a failed start leaves the groups unknown. */}
      {!groups && banner && (
        <Notice
          tone="danger"
          action={
            <Button small onClick={session.start}>
              Повторить
            </Button>
          }
        >
          {banner}
        </Notice>
      )}
      <LoginScreen
        onConnected={() => session.enter()}
        title={hasGroups ? "Подключение группы" : "Первое подключение"}
        connectLink={connectLink}
        onBack={hasGroups ? session.leaveSignIn : undefined}
      />
    </div>
  );
}
