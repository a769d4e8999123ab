export { Checks as default } from "../src/ui/device-checks/checks";
