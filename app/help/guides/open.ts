/** The timecode guide, and the quotes and invoices guide. */
import { button } from '../../core/ui/blocks';
import { onUse } from '../../core/ui/load';
import { toPracticeJob } from '../tutorials/practice-job';
import { openGuide } from './guide';
import { MONEY_GUIDE } from './money-guide';
import { GUIDE } from './timecode-guide';

const timecodeNotes = onUse('the timecode notes', () => import('../../tcnotes/open'));

export function openTcGuide(): void {
  const guide = openGuide({
    title: 'Timecode guide',
    intro: 'Everything about timecode notes in one read, in the order of a shoot day. Five minutes.',
    sections: GUIDE,
    waysOn: [
      button('🧪 Open the practice log', async () => {
        guide.close();
        await (await timecodeNotes())?.openPracticeLog();
      }),
    ],
  });
}

export function openMoneyGuide(): void {
  openGuide({
    title: 'Quotes & invoices guide',
    intro:
      'Quotes and invoices in one read, in the order of a job: from setting your rates to the accountant’s spreadsheet. Five minutes.',
    sections: MONEY_GUIDE,
    waysOn: [button('📐 Open the practice job', () => toPracticeJob())],
  });
}
