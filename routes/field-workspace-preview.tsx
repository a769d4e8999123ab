export { FieldWorkspace as default } from "../src/screens/field/field-workspace";
