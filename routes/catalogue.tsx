export { CatalogueScreen as default } from "../src/screens/company/catalogue/catalogue-screen";
