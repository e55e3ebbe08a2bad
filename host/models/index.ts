export { registerZqEditorHandlers } from './editing'
export { registerQwenHandlers } from './language'
export { registerVisionHandlers } from './vision'
