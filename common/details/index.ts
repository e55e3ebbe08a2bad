export { mergeEdits } from './edits'
export { projectDetailsForPrompt, renderProjectDetailsMarkdown } from './markdown'
export { applyDetailsPatch, type ProjectDetailsPatch } from './patch'
export * from './record'
