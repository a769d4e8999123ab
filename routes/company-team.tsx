export { CompanyTeamScreen as default } from "../src/screens/company/team/company-team-screen";
