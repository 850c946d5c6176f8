package android.content.pm

import android.content.Intent
import android.os.Bundle
import phone.Phone

class ApplicationInfo {
  val icon = 1
  val metaData: Bundle? = null
}

class PackageManager {
  fun getApplicationInfo(name: String, flags: Int) = ApplicationInfo()
  fun getLaunchIntentForPackage(name: String): Intent? = Intent(Phone.app, Phone.page)

  companion object {
    const val GET_META_DATA = 0x80
  }
}

class ServiceInfo {
  companion object {
    const val FOREGROUND_SERVICE_TYPE_SPECIAL_USE = 1 shl 30
  }
}
