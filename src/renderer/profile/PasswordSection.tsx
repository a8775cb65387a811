/*
 * Switches between a masked line and `PasswordForm`, and owns the typed values so that they
 * outlive the form. Cancelling closes it and keeps them; a successful change goes through
 * `finish`, which empties them.
 */
import { useState } from "react";
import { Button } from "../kit/controls/Button.tsx";
import { DoneLine } from "../kit/controls/DoneLine.tsx";
import { Fact, Facts } from "../kit/Facts.tsx";
import { useFields } from "../kit/hooks/useFields.ts";
import { PasswordForm } from "./PasswordForm.tsx";
import { ProfileSection } from "./ProfileSection.tsx";

export function PasswordSection() {
  /** Null until the form was open for the first time. */
  const [isOpen, setIsOpen] = useState<boolean | null>(null);
  // Set only by a successful change, so closing the form by cancelling shows no success line.
  const [isChanged, setIsChanged] = useState(false);
  const fields = useFields({ current: "", next: "", repeated: "" });

  function finish() {
    // The fields live as long as this section, so without this the next opening would show the old
    // passwords again.
    for (const name of ["current", "next", "repeated"] as const) fields.setValue(name, "");
    setIsOpen(false);
    setIsChanged(true);
  }

  return (
    <ProfileSection title="Сменить пароль" subtitle="Управление паролем">
      {isOpen ? (
        <PasswordForm fields={fields} onDone={finish} onCancel={() => setIsOpen(false)} />
      ) : (
        <>
          {isChanged && <DoneLine>Пароль успешно изменён!</DoneLine>}
          <Facts>
            <Fact name="Пароль">••••••••</Fact>
          </Facts>
          <Button
            // The focus comes back from the closed form.
            autoFocus={isOpen === false}
            onClick={() => {
              setIsOpen(true);
              // The success line speaks of the previous change and must not return if this one is
              // cancelled.
              setIsChanged(false);
            }}
          >
            Сменить пароль
          </Button>
        </>
      )}
    </ProfileSection>
  );
}
