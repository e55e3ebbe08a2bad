export { MenuBar } from './MenuBar'
export { type MenuCommands, useOfferToMenu } from './offered'
export { openOtherProject, useMenuProjects } from './requests'
