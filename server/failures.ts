import { OpenImErrorCode } from "../core/openim/library/values";

/** A refusal of the home server: an HTTP status and a code that the client knows. */
export class HomeError extends Error {
  readonly status: number;
  readonly code: string;

  constructor(status: number, code: string) {
    super(code);
    this.status = status;
    this.code = code;
  }
}

/** A refusal of the messaging service. */
export class ServiceError extends Error {
  readonly code: number;

  constructor(code: number, message: string) {
    super(message);
    this.code = code;
  }
}

export function badArgument(message = "ArgsError"): ServiceError {
  return new ServiceError(OpenImErrorCode.ArgsError, message);
}

export function noPermission(message = "NoPermissionError"): ServiceError {
  return new ServiceError(OpenImErrorCode.NoPermission, message);
}

export function notFound(message = "RecordNotFoundError"): ServiceError {
  return new ServiceError(OpenImErrorCode.RecordNotFound, message);
}

/** The account has had its share. */
export function tooMuch(): ServiceError {
  return new ServiceError(OpenImErrorCode.RateLimited, "RATE_LIMITED");
}

/** Why the server can't start, in words for the person who starts it. */
export class StartError extends Error {}
