/** The inputs that take text, as opposed to those that act when a key is pressed on them. */

export type TextBox = HTMLInputElement | HTMLTextAreaElement;

const NOT_TYPED = /^(checkbox|radio|file|button|submit|reset|image|range|color)$/;

/** Whether the user types in this element. Space and Enter act on every other control. */
export const isTextBox = (element: unknown): element is TextBox =>
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLInputElement && !NOT_TYPED.test(element.type));
