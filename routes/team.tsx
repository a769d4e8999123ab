export { TeamScreen as default } from "../src/screens/company/team/team-screen";
