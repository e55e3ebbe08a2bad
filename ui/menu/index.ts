export { MenuBar } from './MenuBar'
export { type MenuCommands, useOfferToMenu, useScreenMenus } from './offered'
export { openOtherProject, useMenuProjects } from './requests'
