import type { OpenImLocalCalls, OpenImServiceCalls } from "./calls";
import type { OpenImEventHandler, OpenImEventName } from "./events";

/**
 * The client library of the messaging service. Every call takes its arguments and, last, an
 * optional operation id; without one the library makes a fresh UUID.
 */
export type OpenImLibrary = {
  [Name in keyof OpenImCalls]: (
    ...args: [...Parameters<OpenImCalls[Name]>, operationID?: string]
  ) => Promise<ReturnType<OpenImCalls[Name]>>;
} & {
  on<Name extends OpenImEventName>(name: Name, handler: OpenImEventHandler<Name>): void;
  off<Name extends OpenImEventName>(name: Name, handler: OpenImEventHandler<Name>): void;
  /** What only some builds of the library offer. */
  readonly native?: OpenImNativeModule;
};

export interface OpenImCalls extends OpenImLocalCalls, OpenImServiceCalls {}

export interface OpenImNativeModule {
  searchConversation?(
    query: string,
    operationID: string,
  ): Promise<{ conversationID: string }[] | null>;
  /** How far the service's clock is ahead of this device's. */
  serviceLeadMs?(): number;
}

/** How the messaging adapter gets the library: called once, at the first login. */
export type OpenImLoader = () => Promise<OpenImLibrary>;

/** A failed call. */
export class OpenIMApiError extends Error {
  readonly code: number;
  readonly operationID: string;

  constructor(code: number, message: string, operationID: string) {
    super(message);
    this.name = "OpenIMApiError";
    this.code = code;
    this.operationID = operationID;
  }
}
