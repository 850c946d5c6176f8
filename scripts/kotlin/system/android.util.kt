package android.util

class SparseArray<Value> {
  private val values = HashMap<Int, Value>()
  operator fun get(key: Int): Value? = values[key]
  fun append(key: Int, value: Value) = values.set(key, value)
  fun remove(key: Int) = values.remove(key)
}
