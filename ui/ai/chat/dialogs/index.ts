export { DeleteConfirmDialog } from './DeleteConfirmDialog'
