export { MenuBar } from './menu-bar'
export { useOfferToMenu } from './needs'
export { openOtherProject, useMenuProjects } from './requests'
