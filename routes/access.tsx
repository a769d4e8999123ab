export { AccessPreview as default } from "../src/ui/account/access-preview";
