export { registerZqEditorHandlers } from './editing'
export { ollamaAddress, registerQwenHandlers, releaseOllamaModels } from './language'
export { registerVisionHandlers } from './vision'
