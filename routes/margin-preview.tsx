export { MarginPreview as default } from "../src/screens/sample-cost/margin-preview";
