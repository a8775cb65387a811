import { useState } from "react";
import { Button } from "./controls/Button.tsx";
import { EmptyState } from "./controls/EmptyState.tsx";
import { ErrorLine } from "./controls/ErrorLine.tsx";
import "./LoadFailure.css";

type Props = {
  error: string;
  reload: () => Promise<void>;
  /** It is being tried again, though not with `reload`, or `reload` doesn't wait for the end. */
  isBusy?: boolean;
  /** One line among others, not a whole screen without its content. */
  inline?: boolean;
};

/** Says why something could not be read, and offers to try again. */
export function LoadFailure({ error, reload, isBusy = false, inline = false }: Props) {
  const [isReloading, setIsReloading] = useState(false);
  const retry = (
    <Button
      small={inline}
      icon="rotateCw"
      busy={isBusy || isReloading}
      busyLabel="Пробуем…"
      onClick={async () => {
        setIsReloading(true);
        await reload();
        setIsReloading(false);
      }}
    >
      Попробовать ещё раз
    </Button>
  );
  return inline ? (
    <div className="load-failure">
      <ErrorLine>{error}</ErrorLine>
      {retry}
    </div>
  ) : (
    <div role="alert">
      <EmptyState icon="info" action={retry}>
        {error}
      </EmptyState>
    </div>
  );
}
