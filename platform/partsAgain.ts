type LoadPart = (path: string) => Promise<void>;

const toolkit = globalThis as { __loadBundleAsync?: LoadPart };
const { __loadBundleAsync: load } = toolkit;
const asked = new Map<string, number>();

// The toolkit never asks again for a part of the app whose place has answered, be it with a page that is no script, as
// the network of a hotel does until somebody signs in there. Under another address it does.
if (load) {
  toolkit.__loadBundleAsync = (path) => {
    const earlier = asked.get(path) ?? 0;
    asked.set(path, earlier + 1);
    return load(earlier === 0 ? path : `${path}?again=${earlier}`);
  };
}
