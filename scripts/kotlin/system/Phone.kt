package phone

import android.app.Activity
import android.app.Service
import android.content.BroadcastReceiver
import android.content.Context
import android.content.ContextWrapper
import android.content.Intent
import android.net.ConnectivityManager.NetworkCallback
import android.net.Network
import java.util.PriorityQueue

/** What the Android classes of this folder answer from: a phone with one app, a main thread and a clock of its own. */
object Phone {
  var now = 0L
  /** The system refuses what an app in the background may not do. */
  var isRefusing = false
  var areNotificationsEnabled = true
  val hiddenChannels = mutableSetOf<String>()
  /** The notification of the service that runs in front of the system's eyes: its title and text. */
  var shown: String? = null
  var alarmAt: Long? = null
  /** Until when the app keeps the phone from falling asleep. */
  var awakeUntil = 0L
  val receivers = mutableSetOf<BroadcastReceiver>()
  var network: Network? = Network()
  val networkCallbacks = mutableSetOf<NetworkCallback>()
  /** The settings pages that it has; those that were opened. */
  var pages = setOf<String?>()
  val opened = mutableListOf<String?>()
  /** What the app's icon opens. */
  val page: Class<*> = Activity::class.java
  val app: Context = object : ContextWrapper(null) {}

  private class Task(val at: Long, val number: Int, val work: Runnable)

  private val tasks = PriorityQueue<Task>(compareBy({ it.at }, { it.number }))
  private var taskCount = 0

  fun post(work: Runnable, delayMs: Long = 0) {
    taskCount += 1
    tasks.add(Task(now + delayMs, taskCount, work))
  }

  fun remove(work: Runnable) {
    tasks.removeIf { it.work === work }
  }

  /** Lets the main thread work, and the time go by. */
  fun pass(ms: Long = 0) {
    val end = now + ms
    while ((tasks.peek()?.at ?: Long.MAX_VALUE) <= end || (alarmAt ?: Long.MAX_VALUE) <= end) {
      val task = tasks.peek()
      val alarm = alarmAt
      if (alarm != null && (task == null || alarm < task.at)) {
        now = maxOf(now, alarm)
        alarmAt = null
        for (receiver in receivers.toList()) receiver.onReceive(app, Intent())
      } else {
        tasks.remove(task)
        now = maxOf(now, task!!.at)
        task.work.run()
      }
    }
    now = end
  }

  /** The service as the system knows it. */
  class RunningService(val service: Service) {
    var starts = 0
  }

  var service: RunningService? = null

  fun start(type: Class<*>) {
    check(!isRefusing) { "The app is in the background" }
    val running = service ?: RunningService(type.getConstructor().newInstance() as Service)
    service = running
    running.starts += 1
    val number = running.starts
    post({ running.service.onStartCommand(Intent(), 0, number) })
  }

  fun stop(stopped: Service, start: Int) {
    val running = service
    if (running?.service !== stopped || running.starts != start) return
    service = null
    post({ stopped.onDestroy() })
  }
}
