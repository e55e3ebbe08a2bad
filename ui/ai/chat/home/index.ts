export { chatPrompt } from './chatPrompt'
export { createProjectFromPrompt } from './createProject'
export { HomeChat } from './HomeChat'
export { type RunRequest, startRunForPrompt } from './startRun'
