package chat.pelio.platform

import android.content.Context
import android.net.ConnectivityManager
import android.net.Network

/** Reports whether the app can use a network: now, and with every change. */
internal class NetworkWatch(
  val owner: String,
  context: Context,
  private val report: (available: Boolean) -> Unit,
) : ConnectivityManager.NetworkCallback() {
  private val manager =
    context.getSystemService(Context.CONNECTIVITY_SERVICE) as ConnectivityManager

  fun begin() {
    // Without a network the system says nothing at first.
    if (manager.activeNetwork == null) report(false)
    manager.registerDefaultNetworkCallback(this)
  }

  fun end() = manager.unregisterNetworkCallback(this)

  override fun onAvailable(network: Network) = report(true)

  override fun onLost(network: Network) = report(false)

  /** A phone in deep sleep has a network that apps can't use. */
  override fun onBlockedStatusChanged(network: Network, blocked: Boolean) = report(!blocked)
}
