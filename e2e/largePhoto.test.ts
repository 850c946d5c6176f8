import { randomUUID } from "node:crypto";
import sharp from "sharp";
import { expect, it } from "vitest";
import { withApp } from "./app";
import { Correspondent } from "./Correspondent";
import { bubble, openChat } from "./chatSteps";
import { enterServer, signIn } from "./steps";

const app = withApp();

it("a very large photo comes by itself after the line was away", async () => {
  const register = (name: string) => Correspondent.register(app.server.origin, name);
  const [ann, ben] = await Promise.all([register("Ann"), register("Ben")]);
  await ann.befriend(ben);
  const photo = { width: 900, height: 600, channels: 3, background: "#3a7" } as const;
  const bytes = await sharp({ create: photo }).jpeg().toBuffer();
  const { mediaId } = await ben.api.preparePrivateImage({
    recipientUserId: ann.id,
    clientUploadId: randomUUID(),
    contentType: "image/jpeg",
    byteLength: bytes.length,
  });
  const reference = await ben.api.uploadPrivateImage(mediaId, bytes);
  await ben.api.retainPrivateImage(mediaId);
  const full = { ...reference.full, byteLength: 9_000_000 };
  const message = await ben.im.createCustomMessage({
    data: JSON.stringify({ ...reference, full }),
    extension: "velmar.image.v1",
    description: "",
  });
  await ben.im.sendMessage({ recvID: ann.id, groupID: "", message });

  const phone = await app.openPhone();
  const { page } = phone;
  await enterServer(phone);
  await signIn(phone, "Ann");
  let fail = () => {};
  const files = "**/v1/media-files/**";
  await page.route(files, (route) => {
    fail = () => void route.abort();
  });
  const isAsked = page.waitForRequest(files);
  await openChat(page, "Ben");
  await isAsked;
  await page.context().setOffline(true);
  await page.getByPlaceholder("Send when connected").waitFor();
  fail();
  await page.waitForTimeout(500);
  await page.unroute(files);
  await page.context().setOffline(false);
  const picture = bubble(page, "Photo").locator("img").first();
  await expect
    .poll(() => picture.evaluate((image) => (image as HTMLImageElement).naturalWidth))
    .toBe(900);
  await ben.leave();
  await ann.leave();
});
