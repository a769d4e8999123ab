// Opens the app in a browser. `npm start -- --android` and other options go to Expo.
import { installPackages, run } from "./install.mjs";

installPackages();
const options = process.argv.slice(2);
run("npx", ["expo", "start", ...(options.length > 0 ? options : ["--web"])]);
