package com.facebook.infer.annotation

object Assertions {
  fun <Value : Any> assertNotNull(value: Value?, message: String): Value = checkNotNull(value) { message }
}
