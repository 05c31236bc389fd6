import Media from '~icons/material-symbols/perm-media-outline-rounded';

/** The way from a chat page's menu to its information page. */
export const sharedMediaEntry = {
  icon: Media,
  title: 'Media, files and links',
  subtitle: 'Everything sent in this conversation',
};
