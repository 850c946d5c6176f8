package chat.pelio.platform

import android.content.ClipData
import android.content.ClipboardManager
import android.content.Context
import android.os.PersistableBundle
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition

/** Copies what the system's preview of the clipboard must not show. */
class VelmarClipboard : Module() {
  override fun definition() = ModuleDefinition {
    Name("VelmarClipboard")

    AsyncFunction("copySensitive") { text: String ->
      val clip = ClipData.newPlainText(null, text)
      clip.description.extras = PersistableBundle().apply {
        // ClipDescription.EXTRA_IS_SENSITIVE, which older systems don't name.
        putBoolean("android.content.extra.IS_SENSITIVE", true)
      }
      val context = requireNotNull(appContext.reactContext)
      (context.getSystemService(Context.CLIPBOARD_SERVICE) as ClipboardManager).setPrimaryClip(clip)
    }
  }
}
