import { serveCalls } from "../../../platform/BackgroundCalls.ts";
import { normalizedImageForDocument, pictureThumb } from "./decodeImage.ts";

export type PictureProcess = typeof functions;

const functions = { normalizedImageForDocument, pictureThumb };

void serveCalls(functions);
