export { buildMarkdownReport } from './markdown'
export { deriveEditorialSuggestions, type EditorialSuggestions } from './suggestions'
export { buildTranscriptFile } from './transcript'
export { writeReportArtifacts } from './write'
