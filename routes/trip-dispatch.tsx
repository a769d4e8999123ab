export { TripDispatchScreen as default } from "../src/screens/company/trip-lab/trip-dispatch-screen";
