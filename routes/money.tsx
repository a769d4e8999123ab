export { Money as default } from "../src/screens/field/home/money";
