package chat.pelio.platform

import androidx.core.app.NotificationManagerCompat
import com.facebook.react.bridge.Arguments
import com.facebook.react.bridge.ReactContext
import com.facebook.react.bridge.UiThreadUtil
import expo.modules.kotlin.Promise
import expo.modules.kotlin.functions.Queues
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition

/** Keeps the app online in the background, for the part of the program that names itself as the owner. */
class VelmarBackgroundOnline : Module() {
  private val react get() = appContext.reactContext as ReactContext
  private var owner: String? = null
  private var watch: NetworkWatch? = null

  override fun definition() = ModuleDefinition {
    Name("VelmarBackgroundOnline")

    AsyncFunction("start") { owner: String, title: String, body: String, promise: Promise ->
      this@VelmarBackgroundOnline.owner = owner
      val request = OnlineRequest(react, owner, title, body)
      BackgroundOnlineService.start(request) { promise.resolve(it) }
    }.runOnQueue(Queues.MAIN)

    AsyncFunction("stop") { owner: String ->
      BackgroundOnlineService.stop(owner)
    }.runOnQueue(Queues.MAIN)

    AsyncFunction("isRunning") { owner: String ->
      BackgroundOnlineService.isRunning(owner)
    }.runOnQueue(Queues.MAIN)

    AsyncFunction("update") { owner: String, body: String ->
      BackgroundOnlineService.update(owner, body)
    }.runOnQueue(Queues.MAIN)

    AsyncFunction("watchNetwork") { owner: String ->
      endWatch()
      watch = watchFor(owner, react).apply { begin() }
    }.runOnQueue(Queues.MAIN)

    AsyncFunction("unwatchNetwork") { owner: String ->
      if (watch?.owner == owner) endWatch()
    }.runOnQueue(Queues.MAIN)

    // Asked for every message that comes while the app is in the background.
    Function("getNotificationDeliveryPermission") {
      BackgroundOnlineService.noteNews()
      if (NotificationManagerCompat.from(react).areNotificationsEnabled()) 1 else 0
    }

    AsyncFunction("getPowerState") { PowerSettings(react).state() }

    AsyncFunction("openBatterySettings") { PowerSettings(react).open() }

    OnActivityEntersBackground {
      // After the program has heard of it.
      UiThreadUtil.runOnUiThread { BackgroundOnlineService.noteLeaving() }
    }

    // The program has ended, and the next one knows nothing of this owner.
    OnDestroy {
      UiThreadUtil.runOnUiThread {
        endWatch()
        owner?.let(BackgroundOnlineService::stop)
      }
    }
  }

  private fun endWatch() {
    watch?.end()
    watch = null
  }

  private fun watchFor(owner: String, react: ReactContext) = NetworkWatch(owner, react) { available ->
    BackgroundOnlineService.noteNetwork()
    val report = Arguments.createMap()
    report.putString("owner", owner)
    report.putBoolean("available", available)
    // What the program listens to; events of an Expo module don't get there.
    react.emitDeviceEvent("VelmarBackgroundNetwork", report)
  }
}
