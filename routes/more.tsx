export { More as default } from "../src/screens/field/home/more";
