import { Text, View } from "react-native";

export function Entry() {
  return (
    <View style={{ flex: 1, alignItems: "center", justifyContent: "center" }}>
      <Text>Pelio Chat</Text>
    </View>
  );
}
