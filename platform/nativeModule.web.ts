export function nativeModule<Module>(_name: string): Module | undefined {
  return undefined;
}
