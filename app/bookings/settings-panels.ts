import { count } from '../core/base/text';
import type { SettingsPanel } from '../core/ui/settings-section';
import { noticesPanel } from './clock/notices-panel';
import { dayPanel, dayState } from './hours/day-panel';
import { templatesPanel } from './templates/checklist-editor';
import { projectTemplatesPanel } from './templates/templates-panel';
import { ownLists } from './workflow/checklists';
import { projectTemplates, typeOptions } from './workflow/job-types';

const templatesState = (): string => {
  const own = projectTemplates().length;
  return own ? count(own, 'template') : 'None yet';
};

const checklistsState = (): string => {
  const own = typeOptions().filter(([type]) => ownLists(type)).length;
  return own ? `${count(own, 'job type')} customised` : 'Standard checklists';
};

export const panels: SettingsPanel[] = [
  { title: 'Project templates', state: templatesState, draw: projectTemplatesPanel },
  { title: 'Workflow templates', state: checklistsState, draw: templatesPanel },
  { title: 'Hours & breaks', state: dayState, draw: dayPanel },
  { title: 'Hours & breaks', heading: 'Break notifications', draw: noticesPanel },
];
