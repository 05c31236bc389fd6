/*
 * The table of what can be attached: name, looks, the test whether it is allowed, and the words
 * for a refusal. The panel draws its row from it, and the first allowed entry is the one that
 * opens, so the order matters twice.
 */
import FileIcon from '~icons/material-symbols/draft-rounded';
import Pin from '~icons/material-symbols/location-on-rounded';
import Person from '~icons/material-symbols/person-rounded';
import Library from '~icons/material-symbols/photo-library-rounded';
import { type AttachmentOptions, turnedOff } from '../AttachmentOptions.ts';

/** In the order in which they stand along the foot of the sheet. */
export const attachmentChoices = [
  {
    name: 'gallery',
    label: 'Gallery',
    Icon: Library,
    accent: '#4e9cf5',
    // One of the two is enough. The gallery is told separately which of them may be picked.
    isAllowed: ({ pictures, videos }: AttachmentOptions) => pictures || videos,
    refusal: turnedOff('Sending pictures and videos'),
  },
  {
    name: 'file',
    label: 'File',
    Icon: FileIcon,
    accent: '#6c63d8',
    isAllowed: ({ files }: AttachmentOptions) => files,
    refusal: turnedOff('Sending files'),
  },
  {
    name: 'location',
    label: 'Location',
    Icon: Pin,
    accent: '#3fa45b',
    // Allowed with either right, as the place sheet gets both flags and can tell them apart.
    isAllowed: ({ places, livePlaces }: AttachmentOptions) => places || livePlaces,
    refusal: turnedOff('Sending where you are'),
  },
  {
    name: 'contact',
    label: 'Contact',
    Icon: Person,
    accent: '#35a0a8',
    isAllowed: ({ cards }: AttachmentOptions) => cards,
    refusal: turnedOff("Sending a colleague's card"),
  },
] as const;

/**
 * Taken from the table, so `name` is a union of the four literal names and the switch over it can
 * be checked.
 */
export type AttachmentChoice = (typeof attachmentChoices)[number];
