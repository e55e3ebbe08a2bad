export { mergeEdits, withNewLooks } from './edits'
export { latestProjectDetails, projectDetailsForPrompt, renderProjectDetailsMarkdown } from './markdown'
export { applyDetailsPatch, type ProjectDetailsPatch } from './patch'
export * from './record'
