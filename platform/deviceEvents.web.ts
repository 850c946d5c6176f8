/** In a browser there is no native side that could report anything. */
export function onDeviceEvent(_name: string, _listener: (event: unknown) => void): () => void {
  return () => undefined;
}
