export { mergeEdits } from './edits'
export { projectDetailsForPrompt, renderProjectDetailsMarkdown } from './markdown'
export { applyDetailsPatch, mergeDetailsRecord, type ProjectDetailsPatch } from './patch'
export * from './record'
