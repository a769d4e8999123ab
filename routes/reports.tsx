export { Reports as default } from "../src/screens/company/report-lab/reports";
