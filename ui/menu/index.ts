export { MenuBar } from './MenuBar'
export { useOfferToMenu } from './needs'
export { openOtherProject, useMenuProjects } from './requests'
