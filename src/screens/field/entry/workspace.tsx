export { OpenedWorkspace as Workspace } from "./opened-workspace";
