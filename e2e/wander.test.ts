import { test } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { enterServer, signIn, untilSignedIn } from "./steps";
import { Wanderer } from "./Wanderer";

const app = withApp();

/** Longer walks by hand: WANDER_SEED and WANDER_SECONDS. */
const seed = Number(process.env.WANDER_SEED ?? 1);
const seconds = Number(process.env.WANDER_SECONDS ?? 30);

test(`a person without a plan finds no way to break the app (seed ${seed})`, {
  timeout: (seconds + 60) * 1000,
}, async () => {
  const { origin } = app.server;
  const people = await Promise.all(
    ["Ann", "Ben", "Cat", "Dan"].map((name) => Correspondent.register(origin, name)),
  );
  const [ann, ben, cat, dan] = people as [Correspondent, ...Correspondent[]];
  for (const friend of [ben, cat]) await friend?.befriend(ann);
  await dan?.im.addFriend({ toUserID: ann.id, reqMsg: "Hello!" });
  for (let count = 1; count <= 30; count += 1) await ben?.write(ann, `Line ${count}`);

  const phone = await app.openPhone({ permissions: ["camera", "microphone", "notifications"] });
  await enterServer(phone);
  await signIn(phone, ann.name);
  await untilSignedIn(phone);
  const wanderer = new Wanderer(phone, seed);
  try {
    await wanderer.walk(seconds * 1000);
  } finally {
    if (process.env.WANDER_SECONDS) console.log([...wanderer.places].sort().join("\n"));
    for (const person of people) await person.leave();
  }
});
