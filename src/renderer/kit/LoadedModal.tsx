/*
 * Puts one live answer into a modal frame, with LoadState in between to choose from the answer
 * what is drawn.
 */
import type { ComponentProps, ReactNode } from "react";
import { LoadState } from "./LoadState.tsx";
import { ModalFrame } from "./ModalFrame.tsx";
import type { LiveData } from "./useLiveData.ts";

type Props<Data> = Omit<ComponentProps<typeof ModalFrame>, "children"> & {
  answer: LiveData<Data>;
  loading?: ReactNode;
  empty?: ReactNode;
  children: (data: Data) => ReactNode;
};

/** Shows what the server has answered, however much that is. Only its cross closes it. */
export function LoadedModal<Data>({ answer, loading, empty, children, ...frame }: Props<Data>) {
  // The order of props matters twice: what the caller passes for the frame wins over the three
  // settings before it, and the prefixed error replaces the raw one spread from the answer.
  return (
    <ModalFrame grows closeOnEscape={false} closeOnBackdrop={false} {...frame}>
      <LoadState
        {...answer}
        error={answer.error && `Ошибка: ${answer.error}`}
        loading={loading}
        empty={empty}
      >
        {children}
      </LoadState>
    </ModalFrame>
  );
}
