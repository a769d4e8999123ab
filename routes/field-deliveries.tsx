export { Deliveries as default } from "../src/screens/company/report-lab/deliveries";
