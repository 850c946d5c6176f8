import { lazy } from "react";

type ProductModule = typeof import("../product/ProductApp");

const RETRY_MS = 1000;

let loading: Promise<ProductModule> | undefined;

/** The signed-in app is the larger part of the program: it is loaded once there is an account to show. */
export const ProductScreen = lazy(async () => ({ default: (await loadProduct()).ProductApp }));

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
  loading ??= import("../product/ProductApp").catch(async () => {
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    loading = undefined;
    return loadProduct();
  });
  return loading;
}
