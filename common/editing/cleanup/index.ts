export { noFlashActions } from './flashClips'
export { mixerRequestActions } from './mixerRequests'
export { outroLayerActions } from './outro'
export { cutsOnShotsActions } from './seams'
