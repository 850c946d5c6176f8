import { createElement, lazy, useState } from "react";
import { LazyPart } from "../../lib/LazyPart";
import type { SignedInProps } from "../product/useProductNotifications";
import { accountPart } from "./accountPart";

/** The signed-in app is the larger part of the program: it is loaded once there is an account to show. */
const product = new LazyPart(async () => {
  // It stands on this one.
  await accountPart.load();
  return import("../product/ProductApp");
});

const LazyProductScreen = lazy(async () => ({ default: (await product.load()).ProductApp }));

/** Where it is loaded already it takes the place of the sign-in at once, without an empty page between. */
export function ProductScreen(props: SignedInProps) {
  const [Screen] = useState(() => product.loaded?.ProductApp ?? LazyProductScreen);
  return createElement(Screen, props);
}

/** Loads it in an idle moment; returns the function that calls this off. */
export function prepareProductScreen(): () => void {
  if (typeof requestIdleCallback === "undefined") {
    const timer = setTimeout(() => void product.load());
    return () => clearTimeout(timer);
  }
  const request = requestIdleCallback(() => void product.load());
  return () => cancelIdleCallback(request);
}
