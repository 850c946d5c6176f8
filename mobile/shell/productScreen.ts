import { createElement, lazy, useState } from "react";
import type { ProductAppProps } from "../ui/contracts";

type ProductModule = typeof import("../product/ProductApp");

const RETRY_MS = 1000;

let loading: Promise<ProductModule> | undefined;
let loaded: ProductModule | undefined;

/** The signed-in app is the larger part of the program: it is loaded once there is an account to show. */
const LazyProductScreen = lazy(async () => ({ default: (await loadProduct()).ProductApp }));

/** Where it is loaded already it takes the place of the sign-in at once, without an empty page between. */
export function ProductScreen(props: ProductAppProps) {
  const [Screen] = useState(() => loaded?.ProductApp ?? LazyProductScreen);
  return createElement(Screen, props);
}

/** Loads it in an idle moment; gives the function that calls this off. */
export function prepareProductScreen(): () => void {
  if (loading) return () => undefined;
  if (typeof requestIdleCallback === "undefined") {
    const timer = setTimeout(loadProduct);
    return () => clearTimeout(timer);
  }
  const request = requestIdleCallback(() => void loadProduct());
  return () => cancelIdleCallback(request);
}

/** A browser fetches it from the server, which may be away for a moment. */
function loadProduct(): Promise<ProductModule> {
  loading ??= import("../product/ProductApp").then(
    (product) => {
      loaded = product;
      return product;
    },
    async () => {
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
      loading = undefined;
      return loadProduct();
    },
  );
  return loading;
}
