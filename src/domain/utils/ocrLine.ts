/** A rectangle in pixels; x and y give its upper left corner. */
export type Frame = { x: number; y: number; width: number; height: number };

/** A recognised line of print. */
export type OcrLine = {
  text: string;
  /** In pixels of the upright picture. */
  frame: Frame;
  /** The mean probability of its characters. */
  conf: number | null;
};
