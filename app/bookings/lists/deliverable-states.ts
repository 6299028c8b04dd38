/** The states of a deliverable, in order. They are stored and shared by these names. */
export const DELIV_STATUS = ['Planned', 'In progress', 'Sent for review', 'Approved', 'Delivered'];
