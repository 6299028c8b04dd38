/** Lets an element take a dropped file. */
import './file-drop.css';

/**
 * Calls back with the first dropped file. Meanwhile the element has the class "drop". Drags without files are ignored.
 * @param signal stops listening when it aborts
 */
export function onFileDrop(element: HTMLElement, take: (file: File) => void, signal?: AbortSignal): void {
  const mark = (shown: boolean): void => void element.classList.toggle('drop', shown);
  const hasFiles = ({ dataTransfer }: DragEvent): boolean => !!dataTransfer?.types.includes('Files');
  element.addEventListener(
    'dragover',
    event => {
      if (!hasFiles(event)) return;
      event.preventDefault();
      mark(true);
    },
    { signal },
  );
  element.addEventListener(
    'dragleave',
    ({ relatedTarget }) => {
      // The event also fires when the pointer moves between two children.
      if (!element.contains(relatedTarget as Node | null)) mark(false);
    },
    { signal },
  );
  element.addEventListener(
    'drop',
    event => {
      mark(false);
      if (!hasFiles(event)) return;
      event.preventDefault();
      const file = event.dataTransfer?.files[0];
      if (file) take(file);
    },
    { signal },
  );
}
