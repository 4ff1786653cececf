/*
 * Shows one meeting with its title, its AI notes or transcript, and a field for asking the chat
 * about it. The record is loaded by id, and the user's edits are laid over it at each render, so a
 * change shows without touching the loaded record. Title and notes go into the same MeetingEdits
 * object, which also knows whether saving failed and holds the unsent questions. Where there are
 * no AI notes, NoNotes tells why from the transcript, the unfinished recording and the recorder's
 * stage, and offers to make them where that is possible.
 */
import { ArrowLeft, ArrowUp, Check, Copy, Sparkles } from 'lucide-react';
import { type FormEvent, useRef, useState } from 'react';
import type { TranscriptSegment, UnfinishedRecording } from '../../../bridge/meetings';
import { useUI } from '../../app/ui-state';
import { useCopy } from '../../app/use-copy';
import {
  Banner,
  Button,
  EmptyState,
  IconButton,
  QueryView,
  Tabs,
  TextField,
  useFocusInside,
} from '../../ui';
import { formatTime } from '../calendar/times';
import type { MeetingEdits } from '../data/meeting-edits';
import { useMakeNotes, useMeeting, useUnfinishedRecording } from '../data/queries';
import type { MeetingRecord } from '../data/records';
import { useRecorder, useRecording } from '../recording/use-recording';
import { AiNotesView } from './ai-notes-view';
import { formatAiForCopy, formatTranscriptForCopy } from './copy-formats';
import { relativeDate } from './days';
import { EditableText } from './editable-text';
import styles from './meeting-detail.module.css';
import { UNTITLED } from './meeting-row';
import { TranscriptBubbles } from './transcript-bubbles';

const TABS = [
  { id: 'notes', label: 'AI notes' },
  { id: 'transcript', label: 'Transcript' },
] as const;

interface Props {
  id: string;
  /** The meeting, if the list has it. */
  loaded: MeetingRecord | undefined;
  edits: MeetingEdits;
  now: Date;
  /** Then no way leads back to it. */
  isBesideList: boolean;
  /**
   * Called by the back button alone, which is not rendered when the meeting stands beside the
   * list.
   */
  onBack: () => void;
}

/** One meeting: its notes, which can be edited, and what was said. */
export function MeetingDetail({ id, loaded, edits, now, isBesideList, onBack }: Props) {
  const query = useMeeting(id, loaded);
  const view = useRef<HTMLElement>(null);
  // Asked for only where the meeting takes the place of the list. The tabIndex of -1 below lets
  // the section itself be focused by script without being a stop for the Tab key.
  useFocusInside(view, !isBesideList);
  return (
    <section ref={view} className={styles.detail} tabIndex={-1} aria-label="Meeting">
      {!isBesideList && (
        <IconButton label="Back to meetings" className={styles.back} onClick={onBack}>
          <ArrowLeft />
        </IconButton>
      )}
      <QueryView query={query} failure="This meeting could not be loaded">
        {(meeting) => <Content meeting={edits.apply(meeting)} edits={edits} now={now} />}
      </QueryView>
    </section>
  );
}

interface ContentProps {
  meeting: MeetingRecord;
  edits: MeetingEdits;
  now: Date;
}

function Content({ meeting, edits, now }: ContentProps) {
  const { id, title, category, created_at, ai_notes } = meeting;
  // A meeting can have several records of notes; their segments are joined in the order of the
  // records into one transcript.
  const segments = meeting.notes.flatMap(({ transcript_segments }) => transcript_segments);
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('notes');
  // The check mark shows only while copied equals the text at hand, so it goes away when the tab
  // is changed or the notes are edited.
  const { copied, copy } = useCopy();
  // Also decides whether there is a copy button: an empty transcript gives '' and missing AI notes
  // give no text, and both hide it.
  const text =
    tab === 'transcript'
      ? formatTranscriptForCopy(segments)
      : ai_notes && formatAiForCopy(title || UNTITLED, ai_notes);
  return (
    <>
      <header className={styles.head}>
        <h2>
          <EditableText
            label="Meeting title"
            placeholder={UNTITLED}
            value={title}
            onChange={(next) => edits.change(id, { title: next })}
          />
        </h2>
        <p>
          {[created_at && `${relativeDate(created_at, now)}, ${formatTime(created_at)}`, category]
            .filter(Boolean)
            .join(' · ')}
        </p>
      </header>
      {edits.hasFailed(id) && (
        <Banner
          tone="error"
          className={styles.banner}
          action={
            <Button
              size="sm"
              busy={edits.isSaving(id) && 'Saving...'}
              onClick={() => void edits.save(id)}
            >
              Try again
            </Button>
          }
        >
          Your changes could not be saved.
        </Banner>
      )}
      <div className={styles.tabs}>
        <Tabs label="Meeting" tabs={TABS} value={tab} onChange={setTab} />
        {text && (
          <IconButton
            label={copied === text ? 'Copied' : tab === 'notes' ? 'Copy notes' : 'Copy transcript'}
            onClick={() => copy(text)}
          >
            {copied === text ? <Check /> : <Copy />}
          </IconButton>
        )}
      </div>
      <div className={styles.content}>
        {tab === 'transcript' ? (
          <TranscriptBubbles segments={segments} />
        ) : ai_notes ? (
          <AiNotesView data={ai_notes} onUpdate={(next) => edits.change(id, { ai_notes: next })} />
        ) : (
          <NoNotes id={id} title={title || UNTITLED} segments={segments} />
        )}
      </div>
      <AskForm meeting={meeting} questions={edits.questions} />
    </>
  );
}

interface AskFormProps {
  meeting: MeetingRecord;
  /**
   * Unsent questions by meeting id. The map belongs to the edits and is changed in place.
   */
  questions: Map<string, string>;
}

/** Takes a question about the meeting to the chat. */
function AskForm({ meeting, questions }: AskFormProps) {
  const { sendMessage } = useUI();
  // The map only gives the first value. From then on the state drives the field, and the map
  // follows it.
  const [question, setQuestion] = useState(questions.get(meeting.id) ?? '');
  const change = (text: string) => {
    // Both are needed: a change to the map renders nothing, and the state is lost when the form is
    // unmounted.
    questions.set(meeting.id, text);
    setQuestion(text);
  };
  const ask = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    if (!question.trim()) return;
    const { title, created_at } = meeting;
    // An empty created_at gives "Invalid Date" here. It stays out of the message, since the next
    // line adds the day only where created_at has text.
    const day = new Date(created_at).toLocaleDateString(undefined, { dateStyle: 'medium' });
    // For the title Budget and the first of January 2026, an American locale gives "Budget" of Jan
    // 1, 2026, with the quotes around the title.
    const name = `"${title || UNTITLED}"${created_at && ` of ${day}`}`;
    sendMessage(`About my meeting ${name}: ${question.trim()}`, true);
    // Empties the map too, or the question just sent would be back when the meeting is opened
    // again.
    change('');
  };
  return (
    <form className={styles.ask} onSubmit={ask}>
      <TextField placeholder="Ask Tindral about this meeting" value={question} onChange={change} />
      <IconButton type="submit" label="Ask" disabled={!question.trim()}>
        <ArrowUp />
      </IconButton>
    </form>
  );
}

interface NoNotesProps {
  id: string;
  title: string;
  segments: TranscriptSegment[];
}

/**
 * Without segments there is nothing to make notes from here, so the text depends on the unfinished
 * recording. With segments, the button asks for notes of them directly.
 */
function NoNotes({ id, title: meeting, segments }: NoNotesProps) {
  const make = useMakeNotes(id, meeting);
  const unfinished = useUnfinishedRecording(id);
  const recorder = useRecorder();
  const isProcessing = useRecording(({ processingStage }) => processingStage !== null);
  if (segments.length === 0) {
    // Shows nothing until the answer is there; otherwise a meeting whose recording is still
    // waiting would briefly claim that nothing was transcribed.
    if (unfinished.isPending) return null;
    // The button is offered only while nothing is being processed. Once a stage is set, a
    // recording that was given up falls through to the texts below, and the button cannot be
    // pressed twice.
    if (unfinished.data?.isGivenUp && !isProcessing) {
      const { recordingId } = unfinished.data;
      return (
        <EmptyState
          icon={Sparkles}
          title="No notes"
          text="Nothing was transcribed of this meeting. Its sound is kept on this computer."
        >
          <Button variant="primary" onClick={() => void recorder.value.makeNotes(recordingId)}>
            Make notes
          </Button>
        </EmptyState>
      );
    }
    const text = unfinished.data
      ? whenNotesCome(unfinished.data, isProcessing)
      : 'Nothing was transcribed of this meeting.';
    // "Yet" is said only while a recording is left from which notes may still come.
    const title = unfinished.data ? 'No notes yet' : 'No notes';
    return <EmptyState icon={Sparkles} title={title} text={text} />;
  }
  // Once the meeting has AI notes, Content shows those in place of this component. A success that
  // is still seen here therefore means that none have come, hence the warning.
  return (
    <EmptyState
      icon={Sparkles}
      title="No notes yet"
      text="They are made from what was said in the meeting."
    >
      <Button
        variant="primary"
        busy={make.isPending && 'Making notes…'}
        onClick={() => make.mutate()}
      >
        Make notes
      </Button>
      {make.isSuccess && (
        <Banner tone="warning">No notes came of what was said. You can try again.</Banner>
      )}
      {make.isError && <Banner tone="error">The notes could not be made. Please try again.</Banner>}
    </EmptyState>
  );
}

/**
 * A running recording comes first, whatever the stage. After it, a set stage means that the work
 * is under way, and no stage puts it off to the next start.
 */
function whenNotesCome({ isRecording }: UnfinishedRecording, isProcessing: boolean): string {
  if (isRecording) return 'They are made when the recording ends.';
  return isProcessing
    ? 'They are being made. Until then, the sound is kept on this computer.'
    : 'The sound is kept on this computer. Notes are made of it when Tindral next starts.';
}
