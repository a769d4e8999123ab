module.exports = (api) => {
  api.cache(true);
  // Of the component kit only what the app uses is bundled.
  return { presets: ["babel-preset-expo"], plugins: ["react-native-paper/babel"] };
};
