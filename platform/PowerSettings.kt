package chat.pelio.platform

import android.app.ActivityManager
import android.app.ApplicationExitInfo
import android.content.Context
import android.content.Intent
import android.net.Uri
import android.os.Build
import android.os.PowerManager
import android.provider.Settings

/** How much the system lets the app do in the background, and where the person changes that. */
internal class PowerSettings(private val context: Context) {
  fun state(): Map<String, Any?> {
    val power = context.getSystemService(Context.POWER_SERVICE) as PowerManager
    val activities = context.getSystemService(Context.ACTIVITY_SERVICE) as ActivityManager
    return mapOf(
      "batteryOptimized" to !power.isIgnoringBatteryOptimizations(context.packageName),
      "backgroundRestricted" to
        if (Build.VERSION.SDK_INT >= 28) activities.isBackgroundRestricted else null,
      "powerSaveMode" to power.isPowerSaveMode,
      "xiaomi" to Build.MANUFACTURER.equals("Xiaomi", ignoreCase = true),
      "lastStopForPower" to (Build.VERSION.SDK_INT >= 30 && wasStoppedForPower(activities)),
    )
  }

  private fun wasStoppedForPower(activities: ActivityManager): Boolean {
    val last = activities.getHistoricalProcessExitReasons(null, 0, 1).firstOrNull()
    return last?.reason == ApplicationExitInfo.REASON_EXCESSIVE_RESOURCE_USAGE
  }

  fun open() {
    try {
      // The app's own battery page, which not every phone has.
      open("android.settings.VIEW_ADVANCED_POWER_USAGE_DETAIL")
    } catch (_: RuntimeException) {
      open(Settings.ACTION_APPLICATION_DETAILS_SETTINGS)
    }
  }

  private fun open(page: String) {
    val intent = Intent(page, Uri.fromParts("package", context.packageName, null))
    context.startActivity(intent.addFlags(Intent.FLAG_ACTIVITY_NEW_TASK))
  }
}
