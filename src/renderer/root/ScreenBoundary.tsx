import { Component, type ReactNode } from "react";
import { LoadFailure } from "../kit/LoadFailure.tsx";

type Props = { children: ReactNode };

/** A fault in one screen must not take the others off the window, with what was written there. */
export class ScreenBoundary extends Component<Props, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    return (
      <LoadFailure
        error="Этот раздел не удалось показать. Остальные вкладки работают, как прежде."
        reload={async () => this.setState({ hasFailed: false })}
      />
    );
  }
}
