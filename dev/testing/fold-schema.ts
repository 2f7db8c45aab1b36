/** The blocks that moves and folds tell apart, for tests that need no editor. */
import { Schema } from '@milkdown/kit/prose/model';

export const foldSchema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: { group: 'block', content: 'text*' },
    heading: {
      group: 'block',
      content: 'text*',
      attrs: { level: { default: 1 }, collapsed: { default: false }, foldSize: { default: null } },
    },
    bullet_list: { group: 'block', content: 'list_item+' },
    list_item: { content: 'block+' },
    blockquote: { group: 'block', content: 'block+' },
    processing_block: { group: 'block', attrs: { processId: { default: null } } },
    html_comment: { group: 'block', attrs: { value: {} } },
    text: {},
  },
});
