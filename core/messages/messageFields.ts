import { z } from "zod";
import { boundedText, countNumber, trimmedText } from "../kernel/fields";

export const scopeKeyText = z.string().min(1);
export const conversationIdText = boundedText(1, 512);
export const senderNameText = trimmedText(1, 256);
/** The server's number of a message in its conversation; 0 says as much as none. */
export const sequenceNumber = countNumber;
