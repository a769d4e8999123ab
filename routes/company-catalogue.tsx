export { CompanyCatalogueScreen as default } from "../src/screens/company/catalogue/company-catalogue-screen";
