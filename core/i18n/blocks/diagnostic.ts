/**
 * Holds the texts of the connection diagnostics, with separate sentences for an interrupted stage,
 * an invalid clock reading, an unfinished stage and an unconfirmed event order; the bare unit “ms”
 * is an entry too.
 */
export const diagnosticTranslations = `
Collapse local connection diagnostics
Expand local connection diagnostics
Current connection on this device only
less than 0.1 ms
ms
No recovery has occurred during this sign-in.
No timing available
Recovery Timing Details
The actual end of the current history source was reached.
The connection interrupted the initial sync stage.
The device returned an invalid clock reading.
The frozen confirmed old-message boundary was reached.
The initial sync stage did not finish successfully.
The initial sync stage event order could not be confirmed.
This device does not provide reliable timing.
Waiting for connection and sync to become ready again.
`;
