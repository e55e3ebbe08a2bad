export { registerZqEditorHandlers } from './editing'
export { ollamaAddress, registerQwenHandlers, releaseOllamaModels } from './language'
export { modelNamed, registerVisionHandlers } from './vision'
