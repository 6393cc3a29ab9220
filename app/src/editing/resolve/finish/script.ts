/**
 * NAME     script: the Python text that finishes an edit inside DaVinci Resolve Studio
 * PURPOSE  It works on the timeline that was just imported and on nothing else.
 * NOTES    An import opens its timeline. One of that name that isn't open is the user's earlier one, and stays as it is.
 */
export const FINISH_SCRIPT = `
import json, os, sys, time, unicodedata

modules, given = sys.argv[1], json.loads(sys.argv[2])
MOVIES = (".mov", ".mp4", ".m4v", ".mxf", ".avi")
# The app waits for ten minutes. What is left then would be the render, and the answer.
late = time.monotonic() + 8 * 60


class Refused(Exception):
    pass


def plain(text):
    return unicodedata.normalize("NFC", text or "").strip()


def connect():
    sys.path.insert(0, modules)
    try:
        import DaVinciResolveScript as scripting
        return scripting.scriptapp("Resolve")
    except Exception:
        return None


def imported(resolve):
    """The open project and its open timeline, as long as that is the edit's."""
    project = resolve.GetProjectManager().GetCurrentProject()
    timeline = project and project.GetCurrentTimeline()
    if not timeline or plain(timeline.GetName()) != plain(given["timeline"]):
        return None, None
    return project, timeline


def each_item(timeline, act):
    items = [
        item
        for track in range(1, int(timeline.GetTrackCount("video")) + 1)
        for item in timeline.GetItemListInTrack("video", track) or []
        if item.GetMediaPoolItem()  # titles have no footage to work on
    ]
    done = sum(1 for item in items if time.monotonic() < late and act(item))
    if not done or done < len(items):
        raise Refused("partly-done" if done else "refused")
    return done


def set_lut(project, timeline, step):
    project.RefreshLUTList()
    if step["by"] == "item":
        return each_item(timeline, lambda item: item.SetLUT(1, step["path"]))
    if not timeline.GetNodeGraph().SetLUT(1, step["path"]):
        raise Refused("refused")


def isolate_voice(project, timeline, step):
    def speaks(track):
        items = timeline.GetItemListInTrack("audio", track) or []
        media = [item.GetMediaPoolItem() for item in items]
        return any(one and plain(one.GetClipProperty("File Path")) in voices for one in media)

    voices = [plain(path) for path in step["voices"]]
    tracks = range(1, int(timeline.GetTrackCount("audio")) + 1)
    tracks = [track for track in tracks if speaks(track)] or tracks  # music would be taken for noise
    state = {"isEnabled": True, "amount": step["amount"]}
    done = sum(1 for track in tracks if timeline.SetVoiceIsolationState(track, state))
    if not done:
        raise Refused("refused")
    return done


def find_scene_cuts(project, timeline, step):
    if not timeline.DetectSceneCuts():
        raise Refused("refused")


def render(project, timeline, step):
    for entry in os.listdir(step["dir"]):
        name, extension = os.path.splitext(entry)
        if extension.lower() in MOVIES and plain(name).lower() == plain(step["name"]).lower():
            raise Refused("movie-there")
    settings = {"SelectAllFrames": True, "TargetDir": step["dir"], "CustomName": step["name"]}
    if not project.SetRenderSettings(settings):
        raise Refused("refused")
    job = project.AddRenderJob()
    if not job or not project.StartRendering(job):
        raise Refused("not-started")


STEPS = {
    "lut": set_lut,
    "voice-isolation": isolate_voice,
    "scene-cuts": find_scene_cuts,
    "stabilization": lambda _, timeline, step: each_item(timeline, lambda item: item.Stabilize()),
    "smart-reframe": lambda _, timeline, step: each_item(timeline, lambda item: item.SmartReframe()),
    "render": render,
}


def run(resolve, step):
    try:
        # The user may have opened something else since the last step.
        project, timeline = imported(resolve)
        if not timeline:
            raise Refused("timeline-not-open")
        count = STEPS[step["do"]](project, timeline, step)
        return {"feature": step["do"], "ok": True, **({"n": count} if count else {})}
    except Refused as refused:
        return {"feature": step["do"], "ok": False, "why": str(refused)}
    except Exception:
        return {"feature": step["do"], "ok": False, "why": "error"}


def finish():
    resolve = connect()
    if not resolve:
        return {"connected": False, "why": "not-connected"}
    if "Studio" not in (resolve.GetProductName() or ""):
        return {"connected": True, "why": "not-studio"}
    for _ in range(120):  # Resolve may still be reading the file
        if imported(resolve)[1]:
            return {"connected": True, "steps": [run(resolve, step) for step in given["steps"]]}
        time.sleep(0.5)
    return {"connected": True, "why": "timeline-not-open"}


try:
    answer = finish()
except Exception:
    answer = {"connected": False, "why": "error"}
print("\\n" + json.dumps(answer))
`;
