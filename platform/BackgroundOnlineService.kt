package chat.pelio.platform

import android.app.AlarmManager
import android.app.PendingIntent
import android.app.Service
import android.content.BroadcastReceiver
import android.content.Context
import android.content.Intent
import android.content.IntentFilter
import android.content.pm.ServiceInfo
import android.net.ConnectivityManager
import android.os.IBinder
import android.os.PowerManager
import android.os.SystemClock
import androidx.core.app.NotificationManagerCompat
import androidx.core.app.ServiceCompat
import androidx.core.content.ContextCompat
import com.facebook.react.bridge.Arguments
import com.facebook.react.bridge.ReactContext
import com.facebook.react.jstasks.HeadlessJsTaskConfig
import com.facebook.react.jstasks.HeadlessJsTaskContext

/** Who wants the app kept running, and what the person reads meanwhile. */
internal class OnlineRequest(
  val react: ReactContext,
  val owner: String,
  val title: String,
  val body: String,
  /** What it says while there is a connection: the text that it begins with. */
  val connected: String = body,
) {
  val isConnected get() = body == connected
}

/**
 * Keeps the app and its connection alive while the person does something else. It runs for one owner at a time, the
 * latest, and on the main thread.
 */
class BackgroundOnlineService : Service() {
  private var request: OnlineRequest? = null
  private var latestStart = 0
  private var task = 0
  private var awakeUntil = 0L

  private val wakeLock by lazy {
    (getSystemService(Context.POWER_SERVICE) as PowerManager)
      .newWakeLock(PowerManager.PARTIAL_WAKE_LOCK, "$packageName:BackgroundOnline")
      .apply { setReferenceCounted(false) }
  }

  private val alarms by lazy { getSystemService(Context.ALARM_SERVICE) as AlarmManager }

  override fun onBind(intent: Intent?): IBinder? = null

  override fun onStartCommand(intent: Intent?, flags: Int, startId: Int): Int {
    latestStart = startId
    val start = pending
    pending = null
    start?.answer?.invoke(run(start.request))
    // Nobody waits for it any more, or the system refuses it.
    if (request == null) stopSelf(startId)
    // Started by the system, without a person in front, it would be refused, and the app would crash again and again.
    return START_NOT_STICKY
  }

  /** The person has swiped the app away; or a tap on a notification has ended, which is a short task of its own. */
  override fun onTaskRemoved(rootIntent: Intent?) {
    if (rootIntent?.component == launchIntent(this)?.component) end()
  }

  override fun onDestroy() = end()

  /** Whether it now runs for this owner, for the person to see. */
  private fun run(next: OnlineRequest): Boolean {
    val last = request
    if (!show(next)) {
      end()
      return false
    }
    request = next
    running = this
    if (last?.react !== next.react) {
      last?.let(::endTask)
      // While a task runs, React Native's timers go on without anything on the screen.
      task = HeadlessJsTaskContext.getInstance(next.react)
        .startTask(HeadlessJsTaskConfig(TASK, Arguments.createMap(), 0, true))
    }
    if (last == null) {
      val flags = ContextCompat.RECEIVER_NOT_EXPORTED
      ContextCompat.registerReceiver(this, alarm, IntentFilter(ALARM), flags)
      setAlarm()
    }
    if (next.isConnected) stayAwake(NEWS_MS, atMost = true) else stayAwake(settlingMs())
    return true
  }

  private fun show(next: OnlineRequest): Boolean {
    val notice = OnlineNotice(this, next.title)
    if (!notice.isAllowed()) return false
    val notification = notice.with(next.body)
    if (request != null) {
      // From the background the system may refuse to begin, not to say something else.
      NotificationManagerCompat.from(this).notify(OnlineNotice.ID, notification)
      return true
    }
    return try {
      val type = ServiceInfo.FOREGROUND_SERVICE_TYPE_SPECIAL_USE
      ServiceCompat.startForeground(this, OnlineNotice.ID, notification, type)
      true
    } catch (_: RuntimeException) {
      // How it refuses differs between the versions of Android.
      false
    }
  }

  private fun end() {
    val last = request ?: return
    request = null
    running = null
    endTask(last)
    unregisterReceiver(alarm)
    alarms.cancel(alarmIntent())
    synchronized(this) { if (wakeLock.isHeld) wakeLock.release() }
    ServiceCompat.stopForeground(this, ServiceCompat.STOP_FOREGROUND_REMOVE)
    // A start that came meanwhile has a newer number, and keeps the service.
    stopSelf(latestStart)
  }

  private fun endTask(last: OnlineRequest) {
    HeadlessJsTaskContext.getInstance(last.react).finishTask(task)
  }

  /**
   * Keeps the phone from falling asleep before the program has done what there is to do. [atMost]: nothing else is left
   * that needs longer.
   */
  @Synchronized
  private fun stayAwake(ms: Long, atMost: Boolean = false) {
    val until = SystemClock.elapsedRealtime() + ms
    // A shorter span would cut the one that runs.
    if (request == null || (!atMost && wakeLock.isHeld && until <= awakeUntil)) return
    awakeUntil = until
    wakeLock.acquire(ms)
  }

  /** A sleeping phone does not notice that its line has died: it is woken now and then to look. */
  private val alarm = object : BroadcastReceiver() {
    override fun onReceive(context: Context, intent: Intent) = lookAfterConnection()
  }

  /** A connection that is there answers soon. When it does not, the program says so with another text. */
  private fun lookAfterConnection() {
    val current = request ?: return
    stayAwake(if (current.isConnected) LOOK_MS else settlingMs())
    setAlarm()
    current.react.emitDeviceEvent("VelmarBackgroundAlarm")
  }

  /** Without a network there is nothing to wait for: the next one wakes the program. */
  private fun settlingMs(): Long {
    val manager = getSystemService(Context.CONNECTIVITY_SERVICE) as ConnectivityManager
    return if (manager.activeNetwork == null) LOOK_MS else SETTLING_MS
  }

  private fun setAlarm() {
    val next = SystemClock.elapsedRealtime() + ALARM_EVERY_MS
    alarms.setAndAllowWhileIdle(AlarmManager.ELAPSED_REALTIME_WAKEUP, next, alarmIntent())
  }

  /** Heard by this service alone: an alarm must not start an app that has ended. */
  private fun alarmIntent(): PendingIntent {
    val intent = Intent(ALARM).setPackage(packageName)
    return PendingIntent.getBroadcast(this, 0, intent, PendingIntent.FLAG_IMMUTABLE)
  }

  private class Start(val request: OnlineRequest, val answer: (Boolean) -> Unit)

  internal companion object {
    /** The task that the program registers under this name never ends by itself. */
    private const val TASK = "VelmarBackgroundOnline"
    private const val ALARM = "chat.pelio.platform.LOOK_AFTER_CONNECTION"
    /** In deep sleep the system lets an app wake the phone no more often. */
    private const val ALARM_EVERY_MS = 9 * 60_000L
    /** Enough to find out that a line has died, and to have a new one. */
    private const val SETTLING_MS = 45_000L
    private const val LOOK_MS = 5_000L
    private const val NEWS_MS = 10_000L

    @Volatile private var running: BackgroundOnlineService? = null
    private var pending: Start? = null

    fun start(request: OnlineRequest, answer: (Boolean) -> Unit) {
      overtake()
      running?.let { return answer(it.run(request)) }
      pending = Start(request, answer)
      val intent = Intent(request.react, BackgroundOnlineService::class.java)
      val isAccepted = try {
        // startForegroundService would crash the app when a stop comes before the service has begun.
        request.react.startService(intent) != null
      } catch (_: RuntimeException) {
        false
      }
      if (!isAccepted) overtake()
    }

    fun stop(owner: String) {
      if (pending?.request?.owner == owner) overtake()
      serviceOf(owner)?.end()
    }

    fun isRunning(owner: String): Boolean = serviceOf(owner) != null

    fun update(owner: String, body: String): Boolean {
      val service = serviceOf(owner) ?: return false
      val request = service.request ?: return false
      return service.run(OnlineRequest(request.react, owner, request.title, body, request.connected))
    }

    /** The person has left the app: from now on the phone may sleep. */
    fun noteLeaving() {
      running?.lookAfterConnection()
    }

    /** Something has come in that the program now deals with. */
    fun noteNews() {
      running?.stayAwake(NEWS_MS)
    }

    /** There is a network, or none any more. */
    fun noteNetwork() {
      running?.run { stayAwake(if (request?.isConnected == true) NEWS_MS else settlingMs()) }
    }

    private fun serviceOf(owner: String) = running?.takeIf { it.request?.owner == owner }

    /** A start that waits for the system answers no. */
    private fun overtake() {
      pending?.answer?.invoke(false)
      pending = null
    }
  }
}
