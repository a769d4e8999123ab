export { Account as default } from "../src/ui/account/account";
