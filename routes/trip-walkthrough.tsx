export { TripWalkthrough as default } from "../src/screens/company/trip-lab/trip-walkthrough";
