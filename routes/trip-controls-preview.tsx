export { TripControlsPreview as default } from "../src/screens/company/trips/trip-controls-preview";
