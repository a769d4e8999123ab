/** The bundler packs the picture with the app, and gives what an `Image` takes as its source. */
declare module "*.png" {
  const source: import("react-native").ImageSourcePropType;
  export default source;
}
