export { FLASH_S, noFlashActions } from './flashClips'
export { mixerRequestActions, trackByPlanName } from './mixerRequests'
export { outroLayerActions } from './outro'
export { cutsOnShotsActions, type FindShots } from './seams'
