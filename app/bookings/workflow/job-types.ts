/** A booking's job type is either a built-in type or one of the user's project templates. */
import { byId, db } from '../../core/store/database';
import type { ProjectTemplate } from '../../core/store/model';

/** The built-in types. Crew links store the label, so changing a label breaks the type in existing links. */
export const TYPES = [
  ['brand', 'Brand / commercial'],
  ['corporate', 'Corporate / interview'],
  ['event', 'Event'],
  ['wedding', 'Wedding'],
  ['music', 'Music video'],
  ['realestate', 'Real estate'],
  ['doc', 'Documentary'],
  ['social', 'Social media'],
  ['short', 'Short film'],
  ['vertical', 'Vertical video (9:16)'],
  ['series', 'Series / episodic'],
  ['feature', 'Feature film'],
  ['other', 'Other'],
] as const;

export type JobType = (typeof TYPES)[number][0];

export const projectTemplates = (): readonly ProjectTemplate[] => db.projectTemplates;

export const templateById = (id: string | null | undefined): ProjectTemplate | undefined =>
  byId('projectTemplates', id);

/** The built-in type whose checklists a job type starts from. */
export function baseType(type: string | null | undefined): string {
  const template = templateById(type);
  return (template ? template.base : type) || 'other';
}

/** The icon of a template that has none. */
export const TEMPLATE_ICON = '📐';

/** Returns the template's icon and name, as shown in lists and selects. */
export const templateTitle = ({ icon, name }: ProjectTemplate): string =>
  `${icon || TEMPLATE_ICON} ${name ?? ''}`;

/** Returns the options of the job type select, with the user's templates first. */
export const typeOptions = (): [value: string, label: string][] => [
  ...projectTemplates().map((template): [string, string] => [template.id, templateTitle(template)]),
  ...TYPES.map(([key, label]): [string, string] => [key, label]),
];

export const typeLabel = (type: string | null | undefined): string =>
  templateById(type)?.name || (TYPES.find(([key]) => key === type)?.[1] ?? 'Other');
