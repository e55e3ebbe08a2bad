export { noFlashActions, type RemovedFlash } from './flashClips'
export { mixerRequestActions, trackByPlanName } from './mixerRequests'
export { outroLayerActions } from './outro'
export { cutsOnShotsActions, type Seam, seamsOf } from './seams'
