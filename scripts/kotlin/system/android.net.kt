package android.net

import phone.Phone

class Network

class Uri {
  companion object {
    @JvmStatic fun fromParts(scheme: String, part: String, fragment: String?) = Uri()
  }
}

class ConnectivityManager {
  val activeNetwork get() = Phone.network
  fun registerDefaultNetworkCallback(callback: NetworkCallback) {
    Phone.networkCallbacks.add(callback)
  }
  fun unregisterNetworkCallback(callback: NetworkCallback) {
    check(Phone.networkCallbacks.remove(callback)) { "Not registered" }
  }

  open class NetworkCallback {
    open fun onAvailable(network: Network) = Unit
    open fun onLost(network: Network) = Unit
    open fun onBlockedStatusChanged(network: Network, blocked: Boolean) = Unit
  }
}
