/*
 * Puts the system prompt together from fixed pieces, in a fixed order, by what a run offers. An
 * offer that is missing leaves a false or undefined entry, which is filtered out before joining.
 * The join adds no separator, so each piece after the first must begin with its own line break.
 */
import { editorUiPromptBlock } from './editorUi'
import {
  PROMPT_BASE,
  PROMPT_GENERATE_VIDEO,
  PROMPT_GRAPHIC_PROJECT,
  PROMPT_GRAPHIC_PROJECTS,
  PROMPT_INSERT_GRAPHIC,
  PROMPT_RECUT,
  PROMPT_REVIEW_MODE,
  PROMPT_SAVED_LIBRARY,
  PROMPT_STANDARD_MODE,
  PROMPT_TOOL_CALL_FALLBACK,
} from './pieces'

export { SCRIPT_SYSTEM_PROMPT } from './pieces'

interface Offers {
  reviewMode?: boolean
  hasGenerateVideo?: boolean
  hasRecut?: boolean
  /**
   * Swaps the editor's window guide and `insert_graphic` for the drawing rules; the other offers
   * don't depend on it.
   */
  hasGraphics?: boolean
  hasGraphicProjects?: boolean
  hasSaved?: boolean
}

/** What the model has to know for what a run offers it. */
export const buildAgentSystemPrompt = (offers: Offers): string =>
  [
    PROMPT_BASE,
    PROMPT_STANDARD_MODE,
    offers.hasGraphics ? PROMPT_GRAPHIC_PROJECT : editorUiPromptBlock(),
    !offers.hasGraphics && PROMPT_INSERT_GRAPHIC,
    offers.hasGraphicProjects && PROMPT_GRAPHIC_PROJECTS,
    offers.hasRecut && PROMPT_RECUT,
    offers.hasSaved && PROMPT_SAVED_LIBRARY,
    offers.hasGenerateVideo && PROMPT_GENERATE_VIDEO,
    PROMPT_TOOL_CALL_FALLBACK,
    offers.reviewMode && PROMPT_REVIEW_MODE,
  ]
    .filter(Boolean)
    .join('')
