export { CompanyTripScreen as default } from "../src/screens/company/trips/company-trip-screen";
