import { registerRootComponent } from "expo";
import { Pressable, Text } from "react-native";
import { GestureHandlerRootView } from "react-native-gesture-handler";
import Animated from "react-native-reanimated";
import { SafeAreaProvider } from "react-native-safe-area-context";

/** The least that an app of this toolkit can show: a button that gestures and animations could reach. */
registerRootComponent(() => (
  <GestureHandlerRootView>
    <SafeAreaProvider>
      <Animated.View>
        <Pressable role="button">
          <Text>Continue</Text>
        </Pressable>
      </Animated.View>
    </SafeAreaProvider>
  </GestureHandlerRootView>
));
