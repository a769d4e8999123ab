export { FieldWorkspace as default } from "../src/screens/field/entry/field-workspace";
