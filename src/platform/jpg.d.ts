/** The bundler packs the picture with the app: a phone knows it by a number, a browser by its address. */
declare module "*.jpg" {
  const picture: number | { uri: string };
  export default picture;
}
