export const apiFetch: typeof globalThis.fetch = (...request) => fetch(...request);
