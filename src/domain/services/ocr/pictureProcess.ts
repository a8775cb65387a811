/*
 * Hands three picture functions to `serveCalls` and exports their type, so that callers can be
 * checked against it.
 */
import { serveCalls } from "../../../platform/BackgroundCalls.ts";
import { isDamaged } from "../../../platform/imageCodec.ts";
import { normalizedImageForDocument, pictureThumb } from "./decodeImage.ts";

export type PictureProcess = typeof functions;

const functions = { normalizedImageForDocument, pictureThumb, isDamaged };

void serveCalls(functions);
