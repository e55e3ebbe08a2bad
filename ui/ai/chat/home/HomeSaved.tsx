import { SavedLibraryView } from '../saved'
import { savedForChat } from './chatPrompt'

/** What is saved, on the home page; the chat takes what is to be used. */
export const HomeSaved = ({ onOpenProject }: { onOpenProject: (path: string) => void }) => (
  <SavedLibraryView onUse={savedForChat.set} onOpenProject={onOpenProject} />
)
