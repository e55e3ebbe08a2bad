export { CharacterPanel } from './CharacterPanel'
export { ParagraphPanel } from './ParagraphPanel'
